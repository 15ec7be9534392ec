import type { PdfMarkedArea, Size } from '../../types/pdfStamp';

/** Size of the A4 page on which the user places stamps, in points. */
export const PAGE: Size = { width: 595, height: 841 };

/**
 * With "fitMockup", the area gets the size of the stamp, and the scale is divided by this number. It is the number of screen
 * pixels per point (96 / 72), rounded as in earlier versions.
 */
const POINTS_OF_MOCKUP = 1.33333;

/**
 * Returns size and position of the printed stamp in points, from the lower left corner of the page. The stamp touches the upper
 * edge of its area.
 */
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
  // The scale is rounded to thousandths and the picture to whole pixels, so a stamp that should fill its area could miss its edge
  // by a fraction. Within that error, use the size of the area.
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

/**
 * How far the stamp moves on a page that is not A4, as a share of the difference in size: 1 if its area is anchored to the right
 * or upper edge.
 */
const shareBefore = (edge?: string): number =>
  edge === 'right' || edge === 'top' ? 1 : edge === 'center' ? 0.5 : 0;

/** Moves the stamp if the page is not A4, so that it keeps its distances from the edges to which its area is anchored. */
export const keepDistances = (
  { x, y }: Position,
  { placementOnPage }: PdfMarkedArea,
  page: Size,
): Position => ({
  x: x + shareBefore(placementOnPage?.horizontal) * (page.width - PAGE.width),
  y: y + shareBefore(placementOnPage?.vertical) * (page.height - PAGE.height),
});
