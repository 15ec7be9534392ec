import type { Fragment, Node, Slice } from '@tiptap/pm/model';
import { listMark } from '../../shared/mail/listMark';

const addressOf = (node: Node | undefined): string | undefined =>
  node?.marks.find(({ type }) => type.name === 'link')?.attrs.href as string | undefined;

/** "10²" must not become "102". */
const textOf = ({ text = '', marks }: Node): string =>
  (marks.some(({ type }) => type.name === 'sup') ? `^${text}` : text).replaceAll('\u00a0', ' ');

/** A link is followed by its address, unless it shows it. */
function lineOf(block: Node): string {
  let line = '';
  let linkStart = 0;
  block.children.forEach((node, index, all) => {
    const address = addressOf(node);
    if (address && address !== addressOf(all[index - 1])) linkStart = line.length;
    // Words on both sides of a picture are two, and so are numbers.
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

/** An item may say its own number, and the next ones go on from it. */
function numbersOf(list: Node): readonly number[] {
  let next = Number(list.attrs.start);
  return list.children.map(({ attrs }) => {
    const number = Number(attrs.value ?? next);
    next = number + 1;
    return number;
  });
}

const written = new WeakMap<Node, string>();

/** What is written, for readers and lists that show no HTML. Paragraphs that have not changed since are not read again. */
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
      // Between paragraphs there is a gap, unless they say otherwise.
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

/** A copied selection for programs that show no looks. Nothing for words of one line: the editor gives them as they stand. */
export function toCopiedText({ content }: Slice): string {
  if (isOneLine(content)) return '';
  const { type } = content.firstChild!;
  // Selected cells come without their table.
  const around = type.name === 'tableRow' ? type.schema.nodes.table! : type.schema.topNodeType;
  return toPlainText(around.create(null, content));
}
