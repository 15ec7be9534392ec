import { docValueToMm } from '../../../shared/text/format';
import { PAGE, placeStamp } from '../../../shared/files/placeStamp';
import type { AreaDimensions, StampAreaSettings } from '../../../types/pdfStamp';
import { dimensionsOf, distancesOf, placeArea, resizeArea } from './areaGeometry';

/**
 * Prepares a drawn stamp for printing. With "fitMockup", its area gets the stamp's size and keeps its distances from the edges.
 */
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

/** Returns the position of the stamp on an A4 page, in points. Until the stamp is drawn, returns the area reserved for it. */
export function placeOnPage(stamp: StampAreaSettings): AreaDimensions {
  const { pdfMarkedArea: area = {} } = printedStamp(stamp);
  const { stampSize } = area;
  if (!stampSize) return dimensionsOf(area);
  // The picture of a stamp has whole pixels, two per point.
  const pixels = (points: number): number => Math.floor(points * 2 + 0.01);
  const { size, position } = placeStamp(area, {
    width: pixels(stampSize.width),
    height: pixels(stampSize.height),
  });
  // Keeps the stamp within the page.
  const inside = (start: number, room: number): number => Math.min(Math.max(start, 0), room);
  return {
    ...size,
    horizontalPadding: inside(position.x, PAGE.width - size.width),
    verticalPadding: inside(position.y, PAGE.height - size.height),
  };
}
