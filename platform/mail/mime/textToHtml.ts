const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** A web address without the punctuation that ends the sentence around it. */
const WEB_ADDRESS = /(\bhttps?:\/\/[^\s<>"]*[^\s<>".,:;!?)\]}])/;

const escaped = (text: string): string => text.replace(/[&<>"]/g, (sign) => ENTITIES[sign]!);

/** Converts plain text to HTML. Keeps line breaks, columns and indents, and turns web addresses into links. */
export function textToHtml(text: string): string {
  const withLinks = text
    .trimEnd()
    .split(WEB_ADDRESS)
    .map((part, index) => (index % 2 ? `<a href="${escaped(part)}">${escaped(part)}</a>` : escaped(part)));
  const withBlanks = withLinks
    .join('')
    .replaceAll('\t', '    ')
    .replace(/^ | (?= )/gm, '&nbsp;');
  return `<p>${withBlanks.replace(/\r?\n/g, '<br>\n')}</p>`;
}
