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
 * Corrects the types of the nodes in the page tree. Readers show every node without children as a page, but pdf-lib skips
 * those without the right type and would then count all later pages wrongly.
 */
export function repairPageTypes({ catalog, context }: PDFDocument): void {
  const seen = new Set<PDFRef>();
  const visit = (branch: PDFDict): void => {
    for (const ref of branch.lookupMaybe(KIDS, PDFArray)?.asArray() ?? []) {
      const node = context.lookup(ref);
      // Readers skip missing objects, too.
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
