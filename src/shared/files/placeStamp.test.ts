/*
 * Places a picture of 200 by 100 pixels in different areas and compares x, y, width and height in
 * points. At scale 1 a pixel is half a point.
 */
import { expect, it } from 'vitest';
import type { PdfMarkedArea } from '../../types/pdfStamp';
import { placeStamp } from './placeStamp';

it('counts size and place of the stamp from its area', () => {
  const image = { width: 200, height: 100 };
  const at = (
    dimensionsDocument: PdfMarkedArea['dimensionsDocument'],
    more: PdfMarkedArea = {},
    fit?: string,
  ) => {
    const { size, position } = placeStamp({ dimensionsDocument, ...more }, image, fit);
    // Rounding hides the tail of 1.33333, which makes the width 150.0004 in the last case.
    return [position.x, position.y, size.width, size.height].map((value) => Math.round(value * 1000) / 1000);
  };
  expect(at(undefined)).toEqual([0, 0, 100, 50]);
  // A height of 0 counts as none, so y is just the padding.
  expect(at({ horizontalPadding: 5, verticalPadding: 7, height: 0 }, { scaleImage: 0.5 })).toEqual([
    5, 7, 50, 25,
  ]);
  // The area ends at 7 + 60 = 67, and the stamp of 50 hangs from there: y is 17.
  expect(at({ verticalPadding: 7, width: 300, height: 60 })).toEqual([0, 17, 100, 50]);
  // The scale 2/3 is stored as 0.667, but the stamp must still fill its area.
  expect(at({ width: 66.67, height: 33.33 }, { scaleImage: 0.667 })).toEqual([0, 0, 66.67, 33.33]);
  const stampSize = { width: 200, height: 100 };
  // The scale is 200 / 100 / 1.33333, about 1.5. The area is now 100 high, so y is 100 - 75 = 25.
  expect(at({ width: 100, height: 10 }, { stampSize }, 'fitMockup')).toEqual([0, 25, 150, 75]);
});
