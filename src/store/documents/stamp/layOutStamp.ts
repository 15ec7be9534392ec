import type { Size, StampAreaSettings } from '../../../types/pdfStamp';
import { STAMP_PADDING, STAMP_TEXT } from './stampText';

type Line = readonly [title: string, value: string];

/** The template of the stamp is measured in pixels, 96 per inch; PDF files in points, 72 per inch. */
const POINTS_A_PIXEL = 3 / 4;
const LETTER_WIDTH = 7.2;
const LINE_HEIGHT = 22.8;
const LEAST_LETTERS = 24;
const LEAST_HEIGHT = 72;
const HEAD_HEIGHT = 48 * POINTS_A_PIXEL;
const LOGO_WIDTH = 64 * POINTS_A_PIXEL;
const BORDER = 4;

/** Factors by which side columns widen the stamp, to leave room for its text. Each column takes a quarter of the total width. */
const WIDENED = { default: 1, left: 1.5, right: 1.5, leftAndRight: 2 };

/** Estimates the size of a stamp from the number of letters in its lines, without drawing it. */
function measure(lines: readonly Line[], { hasLogo, hasBorder }: StampParts): Size {
  const words = lines.flatMap(([title, value]) => `${title},${value}`.split(' '));
  const letters = words.reduce(
    (most, { length }) => Math.max(most, length + 1),
    LEAST_LETTERS + (hasLogo ? LOGO_WIDTH / LETTER_WIDTH : 0),
  );
  const border = hasBorder ? BORDER : 0;
  const width = letters * LETTER_WIDTH + border + 8 * POINTS_A_PIXEL;
  const lettersInLine = Math.floor(width / LETTER_WIDTH);
  const count = lines.reduce((sum, line) => sum + countLines(line.join(' '), lettersInLine), 0);
  const height = Math.max(LEAST_HEIGHT, HEAD_HEIGHT + count * LINE_HEIGHT);
  return { width, height: height + border + 10 * POINTS_A_PIXEL };
}

function countLines(text: string, lettersInLine: number): number {
  let lines = 1;
  let line = '';
  for (const word of text.split(' ')) {
    line += word;
    const narrow = line.match(/[.,'":]/g)?.length ?? 0;
    if (line.length - 0.7 * narrow >= lettersInLine) {
      lines++;
      line = word;
    }
    line += ' ';
  }
  return lines;
}

/** Returns the scale at which a stamp fits into its area, rounded to thousandths. */
function fitInto({ width = 0, height = 0 }: Partial<Size>, stamp: Size): number {
  const byWidth = (width || 1) / stamp.width;
  const byHeight = (height || 1) / stamp.height;
  const isWide = stamp.width > stamp.height;
  const [first, second, other] = isWide ? [byWidth, byHeight, height] : [byHeight, byWidth, width];
  const scale = other && second < first ? second : first;
  // A scale of 0 would mean that the stamp keeps its own size.
  return Math.max(0.001, Number(scale.toFixed(3)));
}

const DRAWN_LINE_HEIGHT = STAMP_TEXT.fontSize * STAMP_TEXT.lineHeight;
/** Width of the longer line of the title, in points. */
const TITLE_WIDTH = 168;
/** In letters. Longer words may break anywhere. */
const LONGEST_WHOLE_WORD = 29;
/** Share of the width that stays free. The PDF renderer balances lines, and may need one more than `breakLines` counts. */
const SPARE_PART = 0.04;
/** Limit in points. Larger pages cannot be turned into pictures. */
const LONGEST_SIDE = 1600;

/**
 * Returns the smallest size that has the proportions of the area and room for all lines. The stamp is then scaled to the area, so
 * the smallest size gives the largest text.
 */
function fill(
  area: Size,
  lines: readonly Line[],
  { hasLogo, hasBorder, widthOf = guessWidth }: StampParts,
): Size {
  const proportion = area.height / area.width;
  const border = hasBorder ? BORDER : 0;
  const around = 2 * STAMP_PADDING.paddingHorizontal + border;
  const texts = lines.map((line) =>
    line
      .join(' ')
      .split(' ')
      .flatMap((word) => (word.length > LONGEST_WHOLE_WORD ? [...word, ' '] : [`${word} `]))
      .map(widthOf),
  );
  const heightIn = (width: number): number => {
    const room = (width - around) * (1 - SPARE_PART);
    const count = texts.reduce((sum, words) => sum + breakLines(words, room), 0);
    return HEAD_HEIGHT + 2 * STAMP_PADDING.paddingVertical + border + count * DRAWN_LINE_HEIGHT;
  };
  const widest = Math.max(TITLE_WIDTH + (hasLogo ? LOGO_WIDTH : 0), ...texts.flat());
  let width = widest / (1 - SPARE_PART) + around;
  while (heightIn(width) > width * proportion && width < LONGEST_SIDE) width *= 1.01;
  return { width, height: Math.max(heightIn(width), Math.min(LONGEST_SIDE, width * proportion)) };
}

const guessWidth = (text: string): number => text.length * LETTER_WIDTH;

function breakLines(words: readonly number[], room: number): number {
  let lines = 1;
  let taken = 0;
  for (const width of words) {
    if (taken + width > room && taken > 0) {
      lines++;
      taken = 0;
    }
    taken += width;
  }
  return lines;
}

export interface StampParts {
  readonly hasLogo: boolean;
  readonly hasBorder: boolean;
  /** Measures a text in the font of the stamp. By default, the width is estimated from the number of letters. */
  readonly widthOf?: (text: string) => number;
}

/** Returns the size at which a stamp with these lines is drawn, and the scale at which it fits into its area. */
export function layOutStamp(
  { pdfMarkedArea, mockupSettings, requisitesSettings }: StampAreaSettings,
  lines: readonly Line[],
  parts: StampParts,
): { readonly stampSize: Size; readonly scaleImage: number } {
  const area = pdfMarkedArea?.dimensionsDocument ?? {};
  const position = mockupSettings?.position ?? 'fitArea';
  if (position === 'actualSize') {
    return { stampSize: { width: area.width || 1, height: area.height || 1 }, scaleImage: 1 };
  }
  const widened = WIDENED[requisitesSettings?.position ?? 'default'];
  const isFilled = position === 'fitArea' && area.width && area.height;
  const { width, height } = isFilled
    ? fill({ width: area.width / widened, height: area.height }, lines, parts)
    : measure(lines, parts);
  const stampSize = { width: width * widened, height };
  return { stampSize, scaleImage: position === 'fitArea' ? fitInto(area, stampSize) : 1 };
}
