/** They mean the colour of the text around. */
const OF_TEXT_AROUND = /^(inherit|initial|unset|revert.*|currentcolor)$/i;

const known = new Map<string, string>();

/** Only a browser knows all names; some mean what the system's windows have just now. */
function computed(color: string): string {
  const before = known.get(color);
  if (before !== undefined) return before;
  const probe = document.createElement('span');
  // As attributes have it.
  probe.style.color = /^[\da-f]{6}$/i.test(color) ? `#${color}` : color;
  document.documentElement.append(probe);
  const channels = probe.style.color && getComputedStyle(probe).color;
  probe.remove();
  known.set(color, channels);
  return channels;
}

/** An opaque colour in a form that is the same everywhere, such as "rgb(1, 2, 3)"; nothing for any other. */
export function plainColor(color: string): string | undefined {
  if (!color || OF_TEXT_AROUND.test(color)) return undefined;
  const channels = color.startsWith('rgb') ? color : computed(color);
  return /^rgb\(\d+, \d+, \d+\)$/.test(channels) ? channels : undefined;
}

const channelsOf = (color: string): readonly number[] => color.match(/\d+/g)!.map(Number);

/** The amount of light, from 0 to 1, that a channel of sRGB stands for. */
const toLight = (channel: number): number => {
  const share = channel / 255;
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
};
/** Rounded up. */
const toChannel = (light: number): number =>
  Math.max(0, Math.ceil((1.055 * light ** (1 / 2.4) - 0.055) * 255));

/** Relative luminance: how light a colour is to the eye, from 0 to 1. */
function luminanceOf(color: string): number {
  const [red, green, blue] = channelsOf(color).map(toLight);
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

/** The yellow that the editor offers. Each such letter can be read on each such ground. */
const LIGHTEST_LETTERS = 0.28;
const DARKEST_GROUND = 0.7;

export function letterColor(color: string): string | undefined {
  const plain = plainColor(color);
  return plain && luminanceOf(plain) <= LIGHTEST_LETTERS ? plain : undefined;
}

export function groundColor(color: string): string | undefined {
  const plain = plainColor(color);
  return plain && luminanceOf(plain) >= DARKEST_GROUND ? plain : undefined;
}

/** Mixes a darker ground with white until each letter can be read on it: headings stay shaded. */
export function lightGround(color: string): string | undefined {
  const plain = plainColor(color);
  if (!plain || groundColor(plain)) return plain;
  const luminance = luminanceOf(plain);
  const white = (DARKEST_GROUND - luminance) / (1 - luminance);
  const channels = channelsOf(plain).map((channel) => toChannel(white + (1 - white) * toLight(channel)));
  return `rgb(${channels.join(', ')})`;
}
