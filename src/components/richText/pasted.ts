import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { CellSelection, handlePaste, isInTable } from '@tiptap/pm/tables';
import type { EditorView } from '@tiptap/pm/view';
import { plainLines } from '../visibleHtml/plainLines';

/** Converts pasted plain text to one paragraph per line. Line breaks within one paragraph would make long texts slow to edit. */
export function readPastedText(text: string, place: ResolvedPos): Slice {
  const { schema } = place.doc.type;
  const marks = place.marks();
  const lines = plainLines(text).split('\n');
  const margin = lines.length > 1 ? '0px' : null;
  const paragraphs = lines.map((line) =>
    schema.nodes.paragraph!.create({ margin }, line ? schema.text(line, marks) : null),
  );
  return new Slice(Fragment.from(paragraphs), 1, 1);
}

/** Spreadsheets copy a single cell as a table. Returns only its text, so that it is pasted into the current line or cell. */
export function unwrapSingleCell(pasted: Slice): Slice {
  let { content } = pasted;
  while (content.childCount === 1 && content.firstChild!.type.spec.tableRole)
    content = content.firstChild!.content;
  const isText = content !== pasted.content && content.childCount === 1 && content.firstChild!.isTextblock;
  return isText ? new Slice(content, 1, 1) : pasted;
}

/** Replaces an empty paragraph by the pasted ones, or else the first of them would lose its margins, direction and alignment. */
export function replaceEmptyParagraph(pasted: Slice, { state }: EditorView): Slice {
  const { parent } = state.selection.$from;
  const isApart = parent.content.size === 0 && pasted.openStart === 1 && pasted.content.childCount > 1;
  return isApart ? new Slice(pasted.content, 0, pasted.openEnd) : pasted;
}

/** Adds an empty line below a pasted table. Otherwise the next typed text would go into its last cell or into the next line. */
export function addLineBelowTable(pasted: Slice, { state }: EditorView): Slice {
  const { table, paragraph } = state.schema.nodes;
  if (isInTable(state) || pasted.openEnd > 0 || pasted.content.lastChild?.type !== table) return pasted;
  // With `openEnd` 1, the rest of the current line moves into the new paragraph.
  return new Slice(pasted.content.addToEnd(paragraph!.create()), pasted.openStart, 1);
}

/**
 * Removes the browser's selection, so that the editor sets it again after pasting. Otherwise, after a click into an empty text,
 * the browser would continue in the first cell of the pasted table.
 */
export function clearBrowserSelection({ dom }: EditorView, pasted: Slice): void {
  if (pasted.size > 0) dom.ownerDocument.getSelection()?.removeAllRanges();
}

/**
 * Pastes cells into a table, where they replace existing ones, as in a spreadsheet. Then removes the selection of the pasted
 * cells, or else the next key would replace them all.
 */
export function pasteCells(view: EditorView, event: ClipboardEvent, pasted: Slice): boolean {
  if (!handlePaste(view, event, pasted)) return false;
  const { selection, doc, tr } = view.state;
  if (selection instanceof CellSelection) {
    const { pos, nodeAfter } = selection.$headCell;
    view.dispatch(tr.setSelection(Selection.near(doc.resolve(pos + nodeAfter!.nodeSize - 1), -1)));
  }
  return true;
}
