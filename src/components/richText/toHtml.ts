import { DOMSerializer, type Node } from '@tiptap/pm/model';
import { bodyOf, cleanForEditing } from '../letter/cleanLetter';

/** Other programs show no line for an empty paragraph, nor for the last break in one. */
const withEmptyLines = (html: string): string => html.replace(/(<p(?: [^>]*)?>|<br>)<\/p>/g, '$1<br></p>');

/** What `toHtml` has written, as the editor takes it again. */
export const asWritten = (html: string): string =>
  bodyOf(cleanForEditing(html)).innerHTML.replaceAll('<br></p>', '</p>');

/** They also show several blanks as one, and none where a line begins. */
const withBlanks = (html: string): string =>
  html.replace(/<pre.*?<\/pre>|(<[^>]*>)([^<]+)/gs, (whole, tag?: string, text = '') => {
    if (!tag) return whole;
    const blanks = /^<(p|h\d|br)\b/.test(tag) ? /^ | (?= )/g : / (?= )/g;
    return tag + (text as string).replaceAll('\t', '    ').replace(blanks, '&nbsp;');
  });

/** An empty comment: it stands where the parts of a list or table go. */
const PLACE = '<!---->';

/** Shorter parts are written at once: each piece takes its time. */
const SHORT = 2000;

/** A key changes one paragraph: the editor keeps all others as they are, and so does this. */
const written = new WeakMap<Node, string>();

/** What is written, as letters hold it. */
export function toHtml(node: Node): string {
  if (node.type.name === 'doc') return node.children.map(toHtml).join('');
  const before = written.get(node);
  if (before !== undefined) return before;
  const serializer = DOMSerializer.fromSchema(node.type.schema);
  let html: string;
  if (node.isTextblock || node.nodeSize < SHORT) {
    html = withBlanks(withEmptyLines((serializer.serializeNode(node) as HTMLElement).outerHTML));
  } else {
    const { dom, contentDOM } = DOMSerializer.renderSpec(document, serializer.nodes[node.type.name]!(node));
    contentDOM!.append(document.createComment(''));
    const around = (dom as HTMLElement).outerHTML;
    // Attributes from outside can hold the same signs, but all stand before it.
    const start = around.lastIndexOf(PLACE);
    html = around.slice(0, start) + node.children.map(toHtml).join('') + around.slice(start + PLACE.length);
  }
  written.set(node, html);
  return html;
}
