import { placeStamp } from '../../../shared/placeStamp';
import type { AreaDimensions, Size, StampAreaSettings } from '../../../types/pdfStamp';

/** Where a stamp stands on its page, in points; its area, until it has been drawn. */
export function placedStamp({ pdfMarkedArea: area = {}, mockupSettings }: StampAreaSettings): AreaDimensions {
  const { stampSize, dimensionsDocument } = area;
  if (!stampSize) {
    return { horizontalPadding: 0, verticalPadding: 0, width: 0, height: 0, ...dimensionsDocument };
  }
  const picture: Size = { width: stampSize.width * 2, height: stampSize.height * 2 };
  const { size, position } = placeStamp(area, picture, mockupSettings?.position);
  return { ...size, horizontalPadding: position.x, verticalPadding: position.y };
}
