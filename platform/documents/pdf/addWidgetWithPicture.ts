import {
  PDFArray,
  PDFBool,
  PDFDict,
  PDFName,
  PDFNumber,
  PDFRef,
  PDFString,
  type PDFImage,
  type PDFPage,
} from '@cantoo/pdf-lib';
import { findFreeStampPosition } from './findFreeStampPosition';
import type { OpenPdf } from './openPdf';
import { valueAt } from './valueAt';
import { type Area, type Position, type Size, type VisiblePage, visiblePage } from './visiblePage';

/** The name of the picture in its appearance stream. `earlierPictures` recognises stamps by it. */
const PICTURE = 'NameImage';
const PRINTED = 4;
const PUSH_BUTTON = 65536;

/** Matrices that keep a picture upright, by the clockwise rotation of the page in degrees. */
const UPRIGHT: Readonly<Record<number, readonly number[]>> = {
  90: [0, 1, -1, 0, 0, 0],
  180: [-1, 0, 0, -1, 0, 0],
  270: [0, -1, 1, 0, 0, 0],
};

/**
 * Adds a picture as an annotation, usually a push-button field, so that the content of the page does not change. Size and
 * position are in points, from the lower left corner of the page as the reader sees it. The picture is moved if it would leave
 * the page or hide an earlier stamp.
 */
export function addWidgetWithPicture(
  pdf: OpenPdf,
  page: PDFPage,
  image: PDFImage,
  size: Size,
  position: Position,
  name = 'stampImage',
): void {
  const seen = visiblePage(page);
  if (size.width > seen.width || size.height > seen.height) throw new Error('Штамп больше страницы');
  const { context } = pdf.document;
  const place = findFreeStampPosition(
    seen,
    size,
    nearestInside(seen, size, position),
    earlierPictures(page, seen),
  );
  const [width, height] = [PDFNumber.of(size.width), PDFNumber.of(size.height)];
  const appearance = context.stream(
    ['q', '1 0 0 1 0 0 cm', `${width} 0 0 ${height} 0 0 cm`, `/${PICTURE} Do`, 'Q'].join('\n'),
    {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: [0, 0, width, height],
      FormType: 1,
      Matrix: UPRIGHT[seen.turn],
      Resources: { XObject: { [PICTURE]: image.ref } },
    },
  );
  const annotation = {
    Type: 'Annot',
    P: page.ref,
    F: PRINTED,
    Rect: seen.place(size, place),
    AP: { N: context.register(appearance) },
  };
  if (isRedrawn(pdf)) {
    const stamp = context.register(context.obj({ ...annotation, Subtype: 'Stamp' }));
    append(pdf, page.node, page.ref, 'Annots', stamp);
    return;
  }
  const button = { Subtype: 'Widget', T: PDFString.of(freeName(pdf, name)), Ff: PUSH_BUTTON, FT: 'Btn' };
  const widget = context.register(context.obj({ ...annotation, ...button }));
  append(pdf, page.node, page.ref, 'Annots', widget);
  append(pdf, ...formOf(pdf), 'Fields', widget);
}

/**
 * Whether readers redraw all form fields (NeedAppearances). A button would lose its picture, so a stamp annotation is added
 * instead.
 */
function isRedrawn({ document: { catalog } }: OpenPdf): boolean {
  const form = catalog.lookupMaybe(PDFName.of('AcroForm'), PDFDict);
  return form?.lookupMaybe(PDFName.of('NeedAppearances'), PDFBool)?.asBoolean() === true;
}

/** Returns the areas of the stamps that earlier signers have put on the page. */
const earlierPictures = (page: PDFPage, seen: VisiblePage): Area[] =>
  (page.node.Annots()?.asArray() ?? []).flatMap((entry) => {
    const annotation = page.node.context.lookup(entry);
    const rectangle = valueAt(annotation, 'Rect');
    const isOne = valueAt(annotation, 'AP', 'N', 'Resources', 'XObject', PICTURE) !== undefined;
    return isOne && rectangle instanceof PDFArray ? seen.areaOf(rectangle.asRectangle()) : [];
  });

/** Moves a position that lies outside the page onto it. The user chooses one position for all pages, which may differ in size. */
function nearestInside(page: Size, { width, height }: Size, { x, y }: Position): Position {
  return {
    x: Math.min(Math.max(x, 0), page.width - width),
    y: Math.min(Math.max(y, 0), page.height - height),
  };
}

function freeName({ fieldNames }: OpenPdf, name: string): string {
  let free = name;
  for (let count = 2; fieldNames.has(free); count++) free = `${name}-${count}`;
  fieldNames.add(free);
  return free;
}

/** Copies the list before adding to it, because some programs let several pages share one list. */
function append({ document, changed }: OpenPdf, owner: PDFDict, ownerRef: PDFRef, key: string, item: PDFRef) {
  const name = PDFName.of(key);
  const list = owner.lookupMaybe(name, PDFArray)?.asArray() ?? [];
  owner.set(name, document.context.obj([...list, item]));
  changed.add(ownerRef);
}

/** Returns the document's form, created if missing, and the reference of the object that contains it. */
function formOf({ document: { catalog, context } }: OpenPdf): [PDFDict, PDFRef] {
  const name = PDFName.of('AcroForm');
  const [form, root] = [catalog.get(name), context.trailerInfo.Root as PDFRef];
  if (form instanceof PDFRef) return [context.lookup(form, PDFDict), form];
  if (!form) catalog.set(name, context.obj({}));
  return [catalog.lookup(name, PDFDict), root];
}
