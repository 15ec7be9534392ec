import type { PdfMarkedArea, Size } from '../../types/pdfStamp';

/** The page on which stamps are laid out: A4 in points. */
export const PAGE: Size = { width: 595, height: 841 };

/** Points of a stamp made to its own size to those of its area, as the interface has always counted them. */
const POINTS_OF_MOCKUP = 1.33333;

/** The stamp hangs from the upper edge of its area. */
export function placeStamp(
  { dimensionsDocument, stampSize, scaleImage }: PdfMarkedArea,
  image: Size,
  fit?: string,
) {
  const isFitted = fit === 'fitMockup' && dimensionsDocument && stampSize;
  const scale = isFitted
    ? stampSize.width / (dimensionsDocument.width ?? 0) / POINTS_OF_MOCKUP
    : scaleImage || 1;
  const area = isFitted ? stampSize : dimensionsDocument;
  // The scale comes rounded to thousandths, the picture to whole pixels: a stamp that fills its area fills it to the edge.
  const fitted = (pixels: number, wanted = 0) => {
    const length = (pixels * scale) / 2;
    return Math.abs(length - wanted) <= pixels / 4000 + scale / 2 ? wanted : length;
  };
  const size = { width: fitted(image.width, area?.width), height: fitted(image.height, area?.height) };
  const { horizontalPadding: x = 0, verticalPadding = 0 } = dimensionsDocument ?? {};
  return { size, position: { x, y: verticalPadding + (area?.height || size.height) - size.height } };
}

interface Position {
  readonly x: number;
  readonly y: number;
}

/** How much of what a page is larger than A4 lies before the stamp; nothing of it when the area names no edge. */
const shareBefore = (edge?: string): number =>
  edge === 'right' || edge === 'top' ? 1 : edge === 'center' ? 0.5 : 0;

/** On every page the stamp keeps its distances from the edges that its area is anchored to. */
export const keepDistances = (
  { x, y }: Position,
  { placementOnPage }: PdfMarkedArea,
  page: Size,
): Position => ({
  x: x + shareBefore(placementOnPage?.horizontal) * (page.width - PAGE.width),
  y: y + shareBefore(placementOnPage?.vertical) * (page.height - PAGE.height),
});
