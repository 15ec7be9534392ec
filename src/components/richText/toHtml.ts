import { DOMSerializer, type Node } from '@tiptap/pm/model';
import { bodyOf, cleanForEditing } from '../letter/cleanLetter';

/** Adds a `br` to empty paragraphs and after a line break at the end of one. Other programs would not show these lines. */
const withEmptyLines = (html: string): string => html.replace(/(<p(?: [^>]*)?>|<br>)<\/p>/g, '$1<br></p>');

/** Converts the output of `toHtml` back for the editor. */
export const serializedToEditable = (html: string): string =>
  bodyOf(cleanForEditing(html)).innerHTML.replaceAll('<br></p>', '</p>');

/** Replaces repeated and leading spaces by non-breaking ones, because other programs would not show them. */
const withBlanks = (html: string): string =>
  html.replace(/<pre.*?<\/pre>|(<[^>]*>)([^<]+)/gs, (whole, tag?: string, text = '') => {
    if (!tag) return whole;
    const blanks = /^<(p|h\d|br)\b/.test(tag) ? /^ | (?= )/g : / (?= )/g;
    return tag + (text as string).replaceAll('\t', '    ').replace(blanks, '&nbsp;');
  });

/** An empty comment that is replaced by the content of a list or table. */
const PLACE = '<!---->';

/** Shorter lists and tables are converted as a whole, because each separate step takes time. */
const SHORT = 2000;

/** Caches the HTML of each node. Typing changes only one paragraph, and the editor keeps the node objects of all others. */
const written = new WeakMap<Node, string>();

/** Converts a node of the editor to the HTML of a letter. */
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
    // Attributes may contain the same characters, but they all come before the placeholder.
    const start = around.lastIndexOf(PLACE);
    html = around.slice(0, start) + node.children.map(toHtml).join('') + around.slice(start + PLACE.length);
  }
  written.set(node, html);
  return html;
}
