const BLANK = String.raw`(?:\r\n|[ \t\n\r\f])`;
const ESCAPE = String.raw`\\(?:[\da-fA-F]{1,6}${BLANK}?|\r\n|[^])`;
/** Matches the start of a comment, a quote, a bracket, or a name together with the parenthesis after it, such as "url(". */
const TOKEN = new RegExp(String.raw`/\*|["'{}()[\]]|([#@]?(?:[-\w]|[^\0-\x7f]|${ESCAPE})+)(\(?)`, 'g');
const QUOTED = new RegExp(`${BLANK}*["']`, 'y');
const END_OF = {
  '"': new RegExp(String.raw`${ESCAPE}|["\n\r\f]`, 'g'),
  "'": new RegExp(String.raw`${ESCAPE}|['\n\r\f]`, 'g'),
  ')': new RegExp(String.raw`${ESCAPE}|\)`, 'g'),
};
const CLOSING: Readonly<Record<string, string>> = { '{': '}', '(': ')', '[': ']' };

/** Returns the index after a string or URL whose content begins at `start`. */
function endOf(css: string, end: keyof typeof END_OF, start: number): number {
  const sign = END_OF[end];
  sign.lastIndex = start;
  let found = sign.exec(css);
  while (found?.[0].startsWith('\\')) found = sign.exec(css);
  return found ? sign.lastIndex : css.length;
}

function isQuoted(css: string, start: number): boolean {
  QUOTED.lastIndex = start;
  return QUOTED.test(css);
}

/**
 * Returns how deeply a browser nests the blocks, functions and brackets of a style sheet. Infinity if a function name is
 * obfuscated, such as "\75 rl(" for "url(": the depth depends on whether the browser reads a URL there.
 */
export function cssNestingDepth(css: string): number {
  const open: string[] = [];
  let deepest = 0;
  let at = 0;
  for (;;) {
    TOKEN.lastIndex = at;
    const found = TOKEN.exec(css);
    if (!found) return deepest;
    at = TOKEN.lastIndex;
    const [token, name, bracket = token] = found;
    if (token === '/*') at = (css.indexOf('*/', at) + 1 || css.length) + 1;
    else if (token === '"' || token === "'") at = endOf(css, token, at);
    else if (bracket === open.at(-1)) open.pop();
    else if (CLOSING[bracket]) {
      if (name?.toLowerCase() === 'url' && !isQuoted(css, at)) at = endOf(css, ')', at);
      else if (name && /[^\0-\x7f]|\\|url$/i.test(name.replace(/^url$/i, ''))) return Infinity;
      else deepest = Math.max(deepest, open.push(CLOSING[bracket]));
    }
  }
}
