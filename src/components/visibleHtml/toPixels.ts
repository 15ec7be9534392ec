/** Default font size. Relative sizes are always calculated from it, whatever element they are in. */
export const FONT_SIZE_PX = 14;

const PIXELS: Readonly<Record<string, number>> = {
  '': 1,
  px: 1,
  pt: 4 / 3,
  pc: 16,
  in: 96,
  cm: 96 / 2.54,
  mm: 9.6 / 2.54,
  em: FONT_SIZE_PX,
  rem: FONT_SIZE_PX,
};

/** Converts a length from CSS or from an attribute to pixels. Returns NaN for percentages and everything else. */
export function toPixels(length: string): number {
  const { amount, unit } = /^(?<amount>-?[\d.]+)(?<unit>[a-z]*)$/.exec(length.trim())?.groups ?? {};
  return Number(amount) * (Number(amount) === 0 ? 0 : (PIXELS[unit!] ?? NaN));
}
