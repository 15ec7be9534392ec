const PIXELS: Readonly<Record<string, number>> = {
  '': 1,
  px: 1,
  pt: 4 / 3,
  pc: 16,
  in: 96,
  cm: 96 / 2.54,
  mm: 9.6 / 2.54,
};

/** As CSS or an attribute has it; NaN for whatever depends on more than the size of the letters around. */
export function toPixels(length: string, fontSize: number): number {
  const { amount, unit } = /^(?<amount>-?[\d.]+)(?<unit>[a-z]*)$/.exec(length.trim())?.groups ?? {};
  if (amount === undefined) return NaN;
  if (Number(amount) === 0) return 0;
  return Number(amount) * (unit === 'em' || unit === 'rem' ? fontSize : (PIXELS[unit!] ?? NaN));
}
