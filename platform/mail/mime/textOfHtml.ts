import { decode } from 'html-entities';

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

/** They take no room. */
const UNSEEN = /[\u00AD\u034F\u200B\u2060\uFEFF]/g;
/** Newsletters fill the rest of a preview with these. The first two have a meaning between letters. */
const FILLING = /(^|\s)[\u200C\u200D\u2007\u2800]+(?=\s|$)/g;

const decodeText = (text: string): string =>
  decode(text, { level: 'html5', scope: 'strict' })
    .replace(UNSEEN, '')
    .replaceAll('\u00A0', ' ')
    .replace(FILLING, '$1');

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
  return paragraphs.map(decodeText);
}

/** Lists and searches see what the reader sees, whatever else the sender has put beside it. */
export const readableText = (html: string): string =>
  textOfHtml(html)
    .map((paragraph) => paragraph.replace(/\s+/g, ' ').trim())
    .filter(Boolean)
    .join('\n');
