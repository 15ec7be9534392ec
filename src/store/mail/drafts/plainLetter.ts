const UNREAD = new Set(['STYLE', 'SCRIPT', 'TITLE']);
const WITH_GAP = new Set(['P', 'H1', 'H2', 'H3', 'H4', 'H5', 'H6', 'UL', 'OL', 'TABLE', 'BLOCKQUOTE', 'PRE']);
const LINES = new Set(['DIV', 'LI', 'TR', 'HR']);

function read(node: Node, isAsTyped = false): string {
  const text = node.nodeValue ?? '';
  if (node.nodeType === Node.TEXT_NODE) return isAsTyped ? text : text.replace(/[ \t\r\n]+/g, ' ');
  const name = node.nodeName;
  if (node.nodeType !== Node.ELEMENT_NODE || UNREAD.has(name)) return '';
  if (name === 'BR') return '\n';
  const inner = Array.from(node.childNodes, (child) => read(child, isAsTyped || name === 'PRE')).join('');
  if (name === 'TD' || name === 'TH') return `${inner.trim()}\t`;
  if (WITH_GAP.has(name)) return `\n\n${inner}\n\n`;
  return LINES.has(name) ? `\n${inner}\n` : inner;
}

const textOfHtml = (html: string): string =>
  html &&
  read(new DOMParser().parseFromString(html, 'text/html').body)
    .replaceAll('\u00a0', ' ')
    .replace(/^ (?! )|[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/^\n+|\n+$/g, '');

interface Parts {
  /** What was written, as text and as HTML. */
  readonly preview: string;
  readonly content: string;
  readonly signature: string;
  readonly isSignatureAbove: boolean;
  readonly quoted: string;
}

/** The whole letter for readers whose programs show no HTML: they see nothing else of it. */
export function plainLetter({ preview, content, signature, isSignatureAbove, quoted }: Parts): string {
  const own = [preview.trim() ? preview : textOfHtml(content), textOfHtml(signature)];
  if (isSignatureAbove) own.reverse();
  return [...own, textOfHtml(quoted)].filter((part) => part.trim()).join('\n\n');
}
