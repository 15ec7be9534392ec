import type { Fragment, Node, Slice } from '@tiptap/pm/model';
import { listMark } from '../../shared/mail/listMark';

const addressOf = (node: Node | undefined): string | undefined =>
  node?.marks.find(({ type }) => type.name === 'link')?.attrs.href as string | undefined;

/** Writes "10²" as "10^2", because "102" would be wrong. */
const textOf = ({ text = '', marks }: Node): string =>
  (marks.some(({ type }) => type.name === 'sup') ? `^${text}` : text).replaceAll('\u00a0', ' ');

/** Returns the text of a paragraph. Each link is followed by its address, unless its text already contains it. */
function lineOf(block: Node): string {
  let line = '';
  let linkStart = 0;
  block.children.forEach((node, index, all) => {
    const address = addressOf(node);
    if (address && address !== addressOf(all[index - 1])) linkStart = line.length;
    // A picture separates the words or numbers on both sides of it.
    if (node.type.name === 'image') line += line && index < all.length - 1 ? ' ' : '';
    else line += node.type.name === 'hardBreak' ? '\n' : textOf(node);
    if (!address || address === addressOf(all[index + 1])) return;
    const shown = line.slice(linkStart);
    if (!address.includes(shown.trim())) line += ` <${address}>`;
  });
  return line;
}

const indent = (mark: string, text: string): string =>
  mark + text.replaceAll('\n', `\n${' '.repeat(mark.length)}`);

/** Returns the numbers of all items. An item may set its own number, and the next ones continue from it. */
function numbersOf(list: Node): readonly number[] {
  let next = Number(list.attrs.start);
  return list.children.map(({ attrs }) => {
    const number = Number(attrs.value ?? next);
    next = number + 1;
    return number;
  });
}

const written = new WeakMap<Node, string>();

/** Converts a node of the editor to plain text, for recipients and lists that show no HTML. Unchanged paragraphs are cached. */
export function toPlainText(node: Node): string {
  const text = written.get(node) ?? textOfNode(node);
  written.set(node, text);
  return text;
}

function textOfNode(node: Node): string {
  if (node.isTextblock) return lineOf(node);
  const parts = node.children.map(toPlainText);
  switch (node.type.name) {
    case 'bulletList':
      return parts.map((part) => indent('- ', part)).join('\n');
    case 'orderedList':
      return numbersOf(node)
        .map((number, index) =>
          indent(`${listMark(node.attrs.type as string | null, number)} `, parts[index]!),
        )
        .join('\n');
    case 'tableRow':
      return parts.map((part) => part.replaceAll('\n', ' ')).join('\t');
    case 'blockquote':
      return parts.join('\n').replace(/^/gm, '> ');
    case 'doc':
      // An empty line separates two paragraphs. But lines that belong close together, such as those of pasted plain text, are
      // paragraphs whose `margin` is set to 0.
      return parts.reduce((text, part, index) => {
        const isClose = node.child(index - 1).attrs.margin && node.child(index).attrs.margin;
        return `${text}${isClose ? '\n' : '\n\n'}${part}`;
      });
    default:
      return parts.join('\n');
  }
}

const isOneLine = ({ childCount, firstChild }: Fragment): boolean =>
  childCount === 1 && (firstChild!.isTextblock || isOneLine(firstChild!.content));

/** Returns a copied selection as plain text, or an empty string for text within one line, which the editor copies unchanged. */
export function toCopiedText({ content }: Slice): string {
  if (isOneLine(content)) return '';
  const { type } = content.firstChild!;
  // A selection of cells does not include the table itself.
  const around = type.name === 'tableRow' ? type.schema.nodes.table! : type.schema.topNodeType;
  return toPlainText(around.create(null, content));
}
