const HOSTS = /(?<![\w-]|\w\.)(?:[\w-]+\.)+xn--p1ai(?![\w-]|\.\w)/gi;
/**
 * Characters that the registry of .рф allows. Names with others stay encoded, because the owner of a domain can create subdomains
 * with any characters, such as one that looks like a full stop.
 */
const RUSSIAN = /^[а-яё0-9-]+$/;

/** Decodes the names of .рф servers in a text ("xn--…"). All other domains stay encoded. */
export const readableNames = (text: string): string =>
  text.replace(HOSTS, (host) => host.split('.').map(readable).join('.'));

function readable(label: string): string {
  const letters = label.startsWith('xn--') ? decode(label.slice('xn--'.length)) : undefined;
  return letters && RUSSIAN.test(letters) ? letters : label;
}

// Parameters of Punycode (RFC 3492, 5).
const BASE = 36;
const T_MIN = 1;
const T_MAX = 26;
const SKEW = 38;
const DAMP = 700;
const FIRST_BIAS = 72;
const FIRST_CODE = 128;
const LAST_CODE = 0x10ffff;

const digitOf = (letter: string): number => {
  const digit = 'abcdefghijklmnopqrstuvwxyz0123456789'.indexOf(letter);
  return digit < 0 ? NaN : digit;
};

/** Decodes Punycode (RFC 3492, 6.2). Returns undefined if the text is invalid. */
function decode(text: string): string | undefined {
  const border = text.lastIndexOf('-');
  const letters = Array.from(text.slice(0, Math.max(border, 0)));
  const digits = Array.from(text.slice(border + 1), digitOf);
  let [code, place, bias] = [FIRST_CODE, 0, FIRST_BIAS];
  for (let at = 0; at < digits.length;) {
    const before = place;
    for (let weight = 1, k = BASE; ; k += BASE) {
      const digit = digits[at++] ?? NaN;
      place += digit * weight;
      const threshold = Math.min(Math.max(k - bias, T_MIN), T_MAX);
      if (!(digit >= threshold)) break;
      weight *= BASE - threshold;
    }
    const count = letters.length + 1;
    code += Math.floor(place / count);
    if (!(code <= LAST_CODE)) return undefined;
    bias = adapt(place - before, count, before === 0);
    place %= count;
    letters.splice(place++, 0, String.fromCodePoint(code));
  }
  return letters.join('');
}

/** Adapts the bias of Punycode (RFC 3492, 6.1). */
function adapt(difference: number, count: number, isFirst: boolean): number {
  let delta = Math.floor(difference / (isFirst ? DAMP : 2));
  delta += Math.floor(delta / count);
  let k = 0;
  for (; delta > ((BASE - T_MIN) * T_MAX) / 2; k += BASE) delta = Math.floor(delta / (BASE - T_MIN));
  return k + Math.floor(((BASE - T_MIN + 1) * delta) / (delta + SKEW));
}
