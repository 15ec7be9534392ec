/*
 * Converts between the stored position of a stamp area, in points from the lower left corner of
 * the page, and the millimetre sizes and distances that are shown or entered. `sizeOf` and
 * `distancesOf` read an area, while `resizeArea` and `placeArea` return a changed copy. Both of
 * these end in `withDimensions`, which derives the display dimensions from the document ones so
 * that the two sets agree. An area without a placement counts as anchored to the bottom left.
 */
import { docValueToMm, mmToDocValue, roundToFixed } from '../../../shared/text/format';
import { PAGE } from '../../../shared/files/placeStamp';
import type { AreaDimensions, PdfMarkedArea, PlacementOnPage, Size } from '../../../types/pdfStamp';

const PIXELS_A_POINT = 96 / 72;
const BOTTOM_LEFT: PlacementOnPage = { horizontal: 'left', vertical: 'bottom' };

/** In millimetres. */
export type AreaSize = Partial<Size>;
/** Millimetres from the edges that the area is anchored to. For centred areas, from the right and top edges. */
export interface AreaDistances {
  readonly horizontal?: number;
  readonly vertical?: number;
}

/**
 * Fills in zeros for absent dimensions, so that an area without any counts as an empty one in the
 * lower left corner.
 */
export const dimensionsOf = ({ dimensionsDocument }: PdfMarkedArea): AreaDimensions => ({
  horizontalPadding: 0,
  verticalPadding: 0,
  width: 0,
  height: 0,
  ...dimensionsDocument,
});

/**
 * Stores the dimensions twice: in points from the lower edge, and in pixels from the upper one.
 * The default area, 142 points above the lower edge and 78 high, begins 841 - 78 - 142 = 621
 * points below the upper edge, which is about 828 pixels.
 */
function withDimensions(area: PdfMarkedArea, dimensions: AreaDimensions): PdfMarkedArea {
  const { horizontalPadding, verticalPadding, width, height } = dimensions;
  const pixels = (points: number): number => roundToFixed(points * PIXELS_A_POINT, 2);
  return {
    ...area,
    dimensionsDocument: dimensions,
    dimensionsDisplay: {
      horizontalPadding: pixels(horizontalPadding),
      verticalPadding: pixels(PAGE.height - height - verticalPadding),
      width: pixels(width),
      height: pixels(height),
    },
  };
}

const inMm = (points: number): number => roundToFixed(docValueToMm(points), 2);

export const sizeOf = (area: PdfMarkedArea): Required<AreaSize> => {
  const { width, height } = dimensionsOf(area);
  return { width: inMm(width), height: inMm(height) };
};

/**
 * Two millimetres less than the page each way. It is rounded again because subtracting decimal
 * fractions can leave stray digits. `resizeArea` does not apply this limit itself.
 */
export const LARGEST_AREA: Required<AreaSize> = {
  width: roundToFixed(inMm(PAGE.width) - 2, 2),
  height: roundToFixed(inMm(PAGE.height) - 2, 2),
};

/** Returns the free space beside an area, in points. */
const roomFor = ({ width, height }: Size): Size => ({
  width: PAGE.width - width,
  height: PAGE.height - height,
});

/** Keeps the left edge in place, and the lower or upper edge that the area is anchored to. A centred area stays centred. */
export function resizeArea(area: PdfMarkedArea, size: AreaSize): PdfMarkedArea {
  const old = dimensionsOf(area);
  // Compares with undefined, so that a size of 0 is taken as given and only an absent one keeps
  // its old value.
  const width = size.width === undefined ? old.width : mmToDocValue(size.width);
  const height = size.height === undefined ? old.height : mmToDocValue(size.height);
  const room = roomFor({ width, height });
  const { horizontal, vertical } = area.placementOnPage ?? BOTTOM_LEFT;
  // Lower edge for each vertical anchor. For "top", the old upper edge minus the new height: 621 +
  // 78 - 142 = 557, give or take rounding.
  const up = {
    bottom: old.verticalPadding,
    center: room.height / 2,
    top: old.verticalPadding + old.height - height,
  };
  // An area anchored to the right keeps its left edge too, so its distance from the right edge
  // changes with its width.
  const horizontalPadding = horizontal === 'center' ? room.width / 2 : old.horizontalPadding;
  return withDimensions(area, { width, height, horizontalPadding, verticalPadding: up[vertical] });
}

/**
 * Leaves one millimetre free at the opposite edge. For the default width, 125.55 mm of room give
 * 124.55.
 */
export function farthestDistances(area: PdfMarkedArea): Required<AreaDistances> {
  const { width, height } = roomFor(dimensionsOf(area));
  return { horizontal: roundToFixed(inMm(width) - 1, 2), vertical: roundToFixed(inMm(height) - 1, 2) };
}

export function distancesOf(area: PdfMarkedArea): Required<AreaDistances> {
  const dimensions = dimensionsOf(area);
  const { horizontalPadding: fromLeft, verticalPadding: fromBottom } = dimensions;
  const room = roomFor(dimensions);
  const { horizontal, vertical } = area.placementOnPage ?? BOTTOM_LEFT;
  return {
    horizontal: inMm(horizontal === 'left' ? fromLeft : room.width - fromLeft),
    vertical: inMm(vertical === 'bottom' ? fromBottom : room.height - fromBottom),
  };
}

/** Moves an area. A distance that is not given keeps its value, but is measured from the new edge if `placement` changes. */
export function placeArea(
  area: PdfMarkedArea,
  distances: AreaDistances,
  placement: PlacementOnPage = area.placementOnPage ?? BOTTOM_LEFT,
): PdfMarkedArea {
  // The size does not change here, so the free space of the old area also holds for the new one.
  const old = dimensionsOf(area);
  const room = roomFor(old);
  const { horizontal, vertical } = area.placementOnPage ?? BOTTOM_LEFT;
  // Measured from the old anchor and applied to the new one below. This mirrors an area that goes
  // from left to right, but leaves a centred one in place, as its distances on both sides are
  // equal.
  const present = distancesOf(area);
  const { horizontalPadding, verticalPadding } = old;
  const fromLeft = mmToDocValue(distances.horizontal ?? present.horizontal);
  const fromBottom = mmToDocValue(distances.vertical ?? present.vertical);
  // A direction that is neither given nor anchored anew keeps its stored points. Going through
  // rounded millimetres would shift it slightly: 100 points are 35.28 mm, which convert back to
  // about 100.01.
  const isMovedAcross = distances.horizontal !== undefined || placement.horizontal !== horizontal;
  const isMovedUp = distances.vertical !== undefined || placement.vertical !== vertical;
  const across = { left: fromLeft, center: room.width / 2, right: room.width - fromLeft };
  const up = { bottom: fromBottom, center: room.height / 2, top: room.height - fromBottom };
  return withDimensions(
    { ...area, placementOnPage: placement },
    {
      ...old,
      horizontalPadding: isMovedAcross ? across[placement.horizontal] : horizontalPadding,
      verticalPadding: isMovedUp ? up[placement.vertical] : verticalPadding,
    },
  );
}
