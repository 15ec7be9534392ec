import { docValueToMm } from '../../../shared/text/format';
import { PAGE, placeStamp } from '../../../shared/files/placeStamp';
import type { AreaDimensions, StampAreaSettings } from '../../../types/pdfStamp';
import { dimensionsOf, distancesOf, placeArea, resizeArea } from './areaGeometry';

/** The drawn stamp as documents get it: an area that follows its stamp has the stamp's size by then, and its distances. */
export function printedStamp(stamp: StampAreaSettings): StampAreaSettings {
  const { pdfMarkedArea: area = {}, mockupSettings } = stamp;
  if (mockupSettings?.position !== 'fitMockup' || !area.stampSize) return stamp;
  const [width, height] = [docValueToMm(area.stampSize.width), docValueToMm(area.stampSize.height)];
  return {
    ...stamp,
    mockupSettings: { ...mockupSettings, position: 'fitArea' },
    pdfMarkedArea: placeArea(resizeArea(area, { width, height }), distancesOf(area)),
  };
}

/** Where a signed A4 page has the stamp, in points; its area, until it has been drawn. */
export function placeOnPage(stamp: StampAreaSettings): AreaDimensions {
  const { pdfMarkedArea: area = {} } = printedStamp(stamp);
  const { stampSize } = area;
  if (!stampSize) return dimensionsOf(area);
  // Pictures have whole pixels, two a point.
  const pixels = (points: number): number => Math.floor(points * 2 + 0.01);
  const { size, position } = placeStamp(area, {
    width: pixels(stampSize.width),
    height: pixels(stampSize.height),
  });
  // What would stand out of a page is moved onto it.
  const inside = (start: number, room: number): number => Math.min(Math.max(start, 0), room);
  return {
    ...size,
    horizontalPadding: inside(position.x, PAGE.width - size.width),
    verticalPadding: inside(position.y, PAGE.height - size.height),
  };
}
