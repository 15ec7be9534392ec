/** Values that mean the colour of the surrounding text. */
const OF_TEXT_AROUND = /^(inherit|initial|unset|revert.*|currentcolor)$/i;

const known = new Map<string, string>();

/** Converts a colour to the "rgb(…)" form. Only the browser knows all colour names and the current colours of the system. */
function computed(color: string): string {
  const before = known.get(color);
  if (before !== undefined) return before;
  const probe = document.createElement('span');
  // Attributes may contain "ff0000" without "#".
  probe.style.color = /^[\da-f]{6}$/i.test(color) ? `#${color}` : color;
  document.documentElement.append(probe);
  const channels = probe.style.color && getComputedStyle(probe).color;
  probe.remove();
  known.set(color, channels);
  return channels;
}

/** Converts an opaque colour to a form such as "rgb(1, 2, 3)". Returns undefined for all others. */
export function plainColor(color: string): string | undefined {
  if (!color || OF_TEXT_AROUND.test(color)) return undefined;
  const channels = color.startsWith('rgb') ? color : computed(color);
  return /^rgb\(\d+, \d+, \d+\)$/.test(channels) ? channels : undefined;
}

const channelsOf = (color: string): readonly number[] => color.match(/\d+/g)!.map(Number);

/** Converts a channel of an sRGB colour (0 to 255) to the amount of light (0 to 1). */
const toLight = (channel: number): number => {
  const share = channel / 255;
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
};
/** The inverse of `toLight`, rounded up so that the colour never becomes too dark. */
const toChannel = (light: number): number =>
  Math.max(0, Math.ceil((1.055 * light ** (1 / 2.4) - 0.055) * 255));

/** Returns the relative luminance of a colour, from 0 for black to 1 for white. */
function luminanceOf(color: string): number {
  const [red, green, blue] = channelsOf(color).map(toLight);
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

/**
 * Luminance of the yellow that the editor offers. Text that is no lighter than this is readable on any background that is no
 * darker than `DARKEST_GROUND`.
 */
const LIGHTEST_LETTERS = 0.28;
const DARKEST_GROUND = 0.7;

export function allowedTextColor(color: string): string | undefined {
  const plain = plainColor(color);
  return plain && luminanceOf(plain) <= LIGHTEST_LETTERS ? plain : undefined;
}

export function allowedBackground(color: string): string | undefined {
  const plain = plainColor(color);
  return plain && luminanceOf(plain) >= DARKEST_GROUND ? plain : undefined;
}

/** Mixes a dark background with white until text of any allowed colour is readable on it, so that table headings stay shaded. */
export function lightenBackground(color: string): string | undefined {
  const plain = plainColor(color);
  if (!plain || allowedBackground(plain)) return plain;
  const luminance = luminanceOf(plain);
  const white = (DARKEST_GROUND - luminance) / (1 - luminance);
  const channels = channelsOf(plain).map((channel) => toChannel(white + (1 - white) * toLight(channel)));
  return `rgb(${channels.join(', ')})`;
}
