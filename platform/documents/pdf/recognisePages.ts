import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFName,
  PDFPageLeaf,
  PDFPageTree,
  PDFRef,
} from '@cantoo/pdf-lib';

const [TYPE, KIDS] = [PDFName.of('Type'), PDFName.of('Kids')];

/**
 * Readers take for a page whatever stands in the tree of pages without a branch of its own, also when a damaged or sloppy
 * file does not call it one. The library would pass over it, and count all later pages wrongly.
 */
export function recognisePages({ catalog, context }: PDFDocument): void {
  const seen = new Set<PDFRef>();
  const visit = (branch: PDFDict): void => {
    for (const ref of branch.lookupMaybe(KIDS, PDFArray)?.asArray() ?? []) {
      const node = context.lookup(ref);
      // What is not in the file at all is no page to a reader either.
      if (!(ref instanceof PDFRef) || !node || seen.has(ref)) continue;
      seen.add(ref);
      if (!(node instanceof PDFDict)) throw new Error(`Page ${ref} cannot be read`);
      const isBranch = node.has(KIDS);
      const Kind = isBranch ? PDFPageTree : PDFPageLeaf;
      if (!(node instanceof Kind)) {
        node.set(TYPE, PDFName.of(isBranch ? 'Pages' : 'Page'));
        context.assign(ref, Kind.fromMapWithContext(node.asMap(), context));
      }
      if (isBranch) visit(node);
    }
  };
  visit(catalog.Pages());
}
