import { listMark } from '../../../shared/mail/listMark';

const UNREAD = new Set(['STYLE', 'SCRIPT', 'TITLE']);
const WITH_GAP = new Set(['P', 'H1', 'H2', 'H3', 'H4', 'H5', 'H6', 'UL', 'OL', 'TABLE', 'BLOCKQUOTE', 'PRE']);
const LINES = new Set(['DIV', 'TR', 'HR']);

/**
 * Placeholders for line breaks. END ends a line, and several in a row end only one. GAP also leaves a blank line. EMPTY stands
 * for a `<br>` at the end of a block: `<div><br></div>` is a blank line, but `<div>text<br></div>` is a single line.
 */
const [END, GAP, EMPTY] = ['\u0001', '\u0002', '\u0003'];

/** The `value` of an item sets its number, and the next items count on from there. */
function readList(list: HTMLOListElement): string {
  let next = list.start;
  return Array.from(list.children, (item) => {
    const number = item.hasAttribute('value') ? (item as HTMLLIElement).value : next;
    next = number + 1;
    return `${END}${listMark(list.type, number)} ${readAll(item)}${END}`;
  }).join('');
}

const readAll = (node: Node, isAsTyped = false): string =>
  Array.from(node.childNodes, (child) => read(child, isAsTyped)).join('');

function read(node: Node, isAsTyped = false): string {
  const text = node.nodeValue ?? '';
  if (node.nodeType === Node.TEXT_NODE)
    return isAsTyped ? text.replaceAll(' ', '\u00a0') : text.replace(/[ \t\r\n]+/g, ' ');
  const name = node.nodeName;
  if (!(node instanceof HTMLElement) || UNREAD.has(name)) return '';
  if (name === 'BR') return '\n';
  if (name === 'OL') return GAP + readList(node as HTMLOListElement) + GAP;
  const inner = readAll(node, isAsTyped || name === 'PRE');
  if (name === 'TD' || name === 'TH') return `${inner.replace(/[\s\u0001-\u0003]+/g, ' ').trim()}\t`;
  if (name === 'LI') return `${END}- ${inner}${END}`;
  // "10²" must not become "102".
  if (name === 'SUP' && inner.trim()) return `^${inner}`;
  if (LINES.has(name) || (name === 'P' && parseFloat(node.style.marginTop) === 0)) return END + inner + END;
  return WITH_GAP.has(name) ? GAP + inner + GAP : inner;
}

/** Converts HTML to plain text. */
export const textOfHtml = (html: string): string =>
  html &&
  read(new DOMParser().parseFromString(html, 'text/html').body)
    .replace(/(?<! ) +(?=[\n\u0001\u0002])|(?<=[\n\u0001\u0002]) +/g, '')
    .replace(/\n(?=[\u0001\u0002])/g, EMPTY)
    .replace(/(?<!\u0001)\u0001*\u0002[\u0001\u0002]*/g, '\n\n')
    .replace(/\u0001+/g, '\n')
    .replaceAll(EMPTY, '')
    .replaceAll('\u00a0', ' ')
    .replace(/(?<![ \t])[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/^\n+|\n+$/g, '');

interface Parts {
  /** `preview` is what the user has written as plain text, `content` the same as HTML. */
  readonly preview: string;
  readonly content: string;
  readonly signature: string;
  readonly isSignatureAbove: boolean;
  readonly quoted: string;
}

/** The plain-text version of a letter, for mail programs that show no HTML. */
export function plainLetter({ preview, content, signature, isSignatureAbove, quoted }: Parts): string {
  const own = [preview.trim() ? preview : textOfHtml(content), textOfHtml(signature)];
  if (isSignatureAbove) own.reverse();
  return [...own, textOfHtml(quoted)].filter((part) => part.trim()).join('\n\n');
}
