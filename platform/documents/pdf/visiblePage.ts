import { PDFName, PDFNumber, type PDFPage } from '@cantoo/pdf-lib';

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Position {
  readonly x: number;
  readonly y: number;
}

export interface Area extends Size, Position {}

/** A page as readers show it: rotated, cropped, and measured in points from its lower left corner. */
export interface VisiblePage extends Size {
  /** Clockwise rotation of the page in degrees: 0, 90, 180 or 270. */
  readonly turn: number;
  /** Converts an area of the visible page to file coordinates: left, lower, right and upper edge. */
  place(size: Size, position: Position): [number, number, number, number];
  /** Converts a rectangle in file coordinates to an area of the visible page. */
  areaOf(rectangle: Area): Area;
}

type Box = Size & Position;

/** The intersection of two boxes. If they do not overlap, its width or height is not above 0. */
function overlapOf(one: Box, other: Box): Box {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)];
  const width = Math.min(one.x + one.width, other.x + other.width) - x;
  return { x, y, width, height: Math.min(one.y + one.height, other.y + other.height) - y };
}

export function visiblePage(page: PDFPage): VisiblePage {
  const media = page.node.MediaBox().asRectangle();
  const seen = overlapOf(media, page.node.CropBox()?.asRectangle() ?? media);
  // Readers ignore a crop box that would leave nothing of the page.
  const { x: left, y: bottom, width, height } = seen.width > 0 && seen.height > 0 ? seen : media;
  const turn = (((page.node.Rotate()?.asNumber() ?? 0) % 360) + 360) % 360;
  const isOnSide = turn % 180 !== 0;
  // Large drawings may use units that are larger than points.
  const unit =
    page.node.context.lookupMaybe(page.node.get(PDFName.of('UserUnit')), PDFNumber)?.asNumber() || 1;
  return {
    turn,
    width: (isOnSide ? height : width) * unit,
    height: (isOnSide ? width : height) * unit,
    place(size, position) {
      const [w, h] = [size.width / unit, size.height / unit];
      const [x, y] = [position.x / unit, position.y / unit];
      const [fromLeft, fromBottom] = (
        { 90: [width - y - h, x], 180: [width - x - w, height - y - h], 270: [y, height - x - w] } as Record<
          number,
          [number, number]
        >
      )[turn] ?? [x, y];
      const [x1, y1] = [left + fromLeft, bottom + fromBottom];
      return isOnSide ? [x1, y1, x1 + h, y1 + w] : [x1, y1, x1 + w, y1 + h];
    },
    areaOf(rectangle) {
      const [fromLeft, fromBottom] = [rectangle.x - left, rectangle.y - bottom];
      const fromRight = width - fromLeft - rectangle.width;
      const fromTop = height - fromBottom - rectangle.height;
      const [x, y] = (
        { 90: [fromBottom, fromRight], 180: [fromRight, fromTop], 270: [fromTop, fromLeft] } as Record<
          number,
          [number, number]
        >
      )[turn] ?? [fromLeft, fromBottom];
      const [w, h] = isOnSide ? [rectangle.height, rectangle.width] : [rectangle.width, rectangle.height];
      return { x: x * unit, y: y * unit, width: w * unit, height: h * unit };
    },
  };
}
