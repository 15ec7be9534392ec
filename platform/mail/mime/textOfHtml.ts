import { decode } from 'html-entities';

/** Invisible parts of a page: how each begins, and the text before its final ">". */
const INVISIBLE_PARTS: readonly (readonly [string, RegExp])[] = [
  ['<!--', /--(?=>)/g],
  ['<style', /<\/style/gi],
  ['<script', /<\/script/gi],
  ['<title', /<\/title/gi],
];
const TAG_END = />/g;

/** Tags that may stand inside a word, so they do not begin a new paragraph. */
const INLINE = /^<\/?(a|abbr|b|big|code|em|font|i|ins|del|mark|s|small|span|strong|sub|sup|u|wbr)\b/;

const INVISIBLE = /[\u00AD\u034F\u200B\u2060\uFEFF]/g;
/**
 * Newsletters fill the rest of the preview line with these invisible characters. They are removed only between spaces, because
 * the first two have a meaning inside words and emoji.
 */
const PREVIEW_PADDING = /(^|\s)[\u200C\u200D\u2007\u2800]+(?=\s|$)/g;

const decodeText = (text: string): string =>
  decode(text, { level: 'html5', scope: 'strict' })
    .replace(INVISIBLE, '')
    .replaceAll('\u00A0', ' ')
    .replace(PREVIEW_PADDING, '$1');

/** Returns the index after the next match, or the end of the text. */
function endOfMatch(pattern: RegExp, text: string, from: number): number {
  pattern.lastIndex = from;
  return pattern.test(text) ? pattern.lastIndex : text.length;
}

/**
 * Returns the text of an HTML page by paragraphs, for search and lists, including text that styles hide. It is not escaped, so
 * never insert it into HTML. Takes linear time.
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
    const [, last] = INVISIBLE_PARTS.find(([start]) => tag.startsWith(start)) ?? [];
    at = endOfMatch(TAG_END, html, last ? endOfMatch(last, html, open) : open);
  }
  return paragraphs.map(decodeText);
}

/**
 * The text of an HTML page, one line per paragraph. Search and lists use it rather than the plain-text version in the
 * letter, which may say something else.
 */
export const readableText = (html: string): string =>
  textOfHtml(html)
    .map((paragraph) => paragraph.replace(/\s+/g, ' ').trim())
    .filter(Boolean)
    .join('\n');
