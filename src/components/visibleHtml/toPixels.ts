/** The size of letters that say nothing about theirs. Relative sizes are taken from it, whatever surrounds them. */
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

/** Reads a length of CSS or of an attribute; NaN for a share and for everything else. */
export function toPixels(length: string): number {
  const { amount, unit } = /^(?<amount>-?[\d.]+)(?<unit>[a-z]*)$/.exec(length.trim())?.groups ?? {};
  return Number(amount) * (Number(amount) === 0 ? 0 : (PIXELS[unit!] ?? NaN));
}
