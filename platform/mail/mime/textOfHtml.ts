/** Parts of a page that nobody reads: how they begin, and what their last ">" follows. */
const UNREAD: readonly (readonly [string, RegExp])[] = [
  ['<!--', /--(?=>)/g],
  ['<style', /<\/style/gi],
  ['<script', /<\/script/gi],
  ['<title', /<\/title/gi],
];
const TAG_END = />/g;

/** Tags that may stand inside of a word. */
const INLINE = /^<\/?(a|abbr|b|big|code|em|font|i|ins|del|mark|s|small|span|strong|sub|sup|u|wbr)\b/;

const NAMED: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: ' ',
  laquo: '«',
  raquo: '»',
  mdash: '—',
  ndash: '–',
  shy: '',
};

function decode(text: string): string {
  return text.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z]{2,6}));/gi, (whole, decimal, hex, name) => {
    if (name) return NAMED[(name as string).toLowerCase()] ?? whole;
    const code = decimal ? Number(decimal) : Number.parseInt(hex as string, 16);
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : '';
  });
}

/** The place behind the next match, or the end of the text. */
function behind(pattern: RegExp, text: string, from: number): number {
  pattern.lastIndex = from;
  return pattern.test(text) ? pattern.lastIndex : text.length;
}

/**
 * The paragraphs of an HTML text as a reader sees them, to be searched and shown in lists; never as HTML. Takes time linear
 * to its length.
 */
export function textOfHtml(html: string): string[] {
  const paragraphs = [''];
  const add = (text: string) => (paragraphs[paragraphs.length - 1] += text);
  for (let at = 0; at < html.length;) {
    const open = html.indexOf('<', at);
    if (open < 0) {
      add(html.slice(at));
      break;
    }
    add(html.slice(at, open));
    const tag = html.slice(open, open + 8).toLowerCase();
    if (!/^<[a-z/!?]/.test(tag)) {
      add('<');
      at = open + 1;
      continue;
    }
    if (!INLINE.test(tag)) paragraphs.push('');
    const [, last] = UNREAD.find(([start]) => tag.startsWith(start)) ?? [];
    at = behind(TAG_END, html, last ? behind(last, html, open) : open);
  }
  return paragraphs.map(decode);
}
