/*
 * Checks the geometry of stamp areas on the page, starting from the default stamp area. The cases
 * move or resize that area with `placeArea` and `resizeArea`, then compare its left edge, lower
 * edge, width and height in whole points. The expected numbers rest on a page of 595 by 841
 * points. The last case goes on to `printedStamp` and `placeOnPage`, where the size of the stamp
 * replaces that of the area.
 */
import { expect, it } from 'vitest';
import type { PdfMarkedArea, PlacementOnPage } from '../../../types/pdfStamp';
import { distancesOf, farthestDistances, LARGEST_AREA, placeArea, resizeArea, sizeOf } from './areaGeometry';
import { defaultStampArea } from './defaultStamp';
import { placeOnPage, printedStamp } from './printedStamp';

/**
 * Takes the vertical anchor first, as in "top right".
 */
const at = (vertical: PlacementOnPage['vertical'], horizontal: PlacementOnPage['horizontal']) => ({
  vertical,
  horizontal,
});
/** Left, lower edge, width and height in whole points. */
const dimensions = ({ dimensionsDocument = {} }: PdfMarkedArea) => {
  const { horizontalPadding = 0, verticalPadding = 0, width = 0, height = 0 } = dimensionsDocument;
  // `Math.round` ignores the index that `map` also passes. Rounding hides the small differences
  // left by converting to millimetres and back.
  return [horizontalPadding, verticalPadding, width, height].map(Math.round);
};

it('tells size and distances in millimetres, and how far they may go', () => {
  expect(sizeOf(defaultStampArea)).toEqual({ width: 84.35, height: 27.68 });
  expect(distancesOf(defaultStampArea)).toEqual({ horizontal: 62, vertical: 50 });
  expect(LARGEST_AREA).toEqual({ width: 207.9, height: 294.69 });
  expect(farthestDistances(defaultStampArea)).toEqual({ horizontal: 124.55, vertical: 268.01 });
});

it('counts the same distances from other edges when the anchor changes, and from none in the middle', () => {
  const onTop = placeArea(defaultStampArea, {}, at('top', 'right'));
  // The distances stay 62 and 50 mm, or 176 and 142 points, but now count from the right and top
  // edges: 595 - 239 - 176 = 180 and 841 - 78 - 142 = 621.
  expect(dimensions(onTop)).toEqual([595 - 239 - 176, 841 - 78 - 142, 239, 78]);
  expect(dimensions(placeArea(onTop, {}, at('bottom', 'left')))).toEqual(dimensions(defaultStampArea));
  // The given distance has no effect, because a centred area gets half of the free space: (595 -
  // 239) / 2 = 178.
  const inMiddle = placeArea(defaultStampArea, { horizontal: 62 }, at('center', 'center'));
  expect(dimensions(inMiddle)).toEqual([178, 381, 239, 78]);
  expect(dimensions(placeArea(inMiddle, { horizontal: 62, vertical: 50 }, at('bottom', 'left')))).toEqual(
    dimensions(defaultStampArea),
  );
});

it('keeps the edge that an area hangs from, and always the left one, when its size changes', () => {
  const onTop = placeArea(defaultStampArea, {}, at('top', 'right'));
  // The upper edge stays at 621 + 78 = 699 points, so the lower one drops to about 558 when the
  // height grows to 142.
  expect(dimensions(resizeArea(onTop, { height: 50 }))).toEqual([180, 558, 239, 142]);
  expect(dimensions(resizeArea(onTop, { width: 50 }))).toEqual([180, 621, 142, 78]);
  expect(dimensions(resizeArea(defaultStampArea, { height: 50 }))).toEqual([176, 142, 239, 142]);
  const inMiddle = placeArea(defaultStampArea, {}, at('center', 'center'));
  expect(dimensions(resizeArea(inMiddle, { width: 50, height: 50 }))).toEqual([227, 350, 142, 142]);
});

it('gives an area that follows its stamp the size of the stamp, whatever its own was', () => {
  const placed = (area: PdfMarkedArea) => {
    const stampSize = { width: 300, height: 100 };
    const stamp = {
      pdfMarkedArea: { ...area, stampSize },
      mockupSettings: { position: 'fitMockup' },
    } as const;
    const { horizontalPadding, verticalPadding, width, height } = placeOnPage(stamp);
    expect(printedStamp(stamp).mockupSettings?.position).toBe('fitArea');
    return [horizontalPadding, verticalPadding, width, height].map(Math.round);
  };
  expect(placed(defaultStampArea)).toEqual([176, 142, 300, 100]);
  expect(placed(resizeArea(defaultStampArea, { width: 20 }))).toEqual([176, 142, 300, 100]);
  // The distances to the anchored edges survive the change of size: 595 - 300 - 176 = 119 and 841
  // - 100 - 142 = 599.
  expect(placed(placeArea(defaultStampArea, {}, at('top', 'right')))).toEqual([119, 599, 300, 100]);
});
