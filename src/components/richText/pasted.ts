import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { CellSelection, handlePaste, isInTable } from '@tiptap/pm/tables';
import type { EditorView } from '@tiptap/pm/view';
import { plainLines } from '../visibleHtml/plainLines';

/** Text without any looks as it stands, empty lines too. Breaks within one paragraph would make long texts slow to edit. */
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

/** Spreadsheets make a table of one cell, too: whoever copies a sum wants to go on in his line, or in the cell that he is in. */
export function takeOutOfOnlyCell(pasted: Slice): Slice {
  let { content } = pasted;
  while (content.childCount === 1 && content.firstChild!.type.spec.tableRole)
    content = content.firstChild!.content;
  const isText = content !== pasted.content && content.childCount === 1 && content.firstChild!.isTextblock;
  return isText ? new Slice(content, 1, 1) : pasted;
}

/** An empty paragraph gives way to several: else the first of them would lose its gaps, direction and alignment. */
export function replaceEmptyParagraph(pasted: Slice, { state }: EditorView): Slice {
  const { parent } = state.selection.$from;
  const isApart = parent.content.size === 0 && pasted.openStart === 1 && pasted.content.childCount > 1;
  return isApart ? new Slice(pasted.content, 0, pasted.openEnd) : pasted;
}

/** What is written next would go into the last cell of a pasted table, or before the words of the next line. */
export function addLineBelowTable(pasted: Slice, { state }: EditorView): Slice {
  const { table, paragraph } = state.schema.nodes;
  if (isInTable(state) || pasted.openEnd > 0 || pasted.content.lastChild?.type !== table) return pasted;
  // Open, so that the rest of a line goes on there.
  return new Slice(pasted.content.addToEnd(paragraph!.create()), pasted.openStart, 1);
}

/**
 * After a click into an empty text, browsers go on typing into the first cell of a table that is pasted above the cursor. The editor
 * places the cursor itself when there is none.
 */
export function placeCursorAnew({ dom }: EditorView, pasted: Slice): void {
  if (pasted.size > 0) dom.ownerDocument.getSelection()?.removeAllRanges();
}

/**
 * Cells that are pasted into a table take the places of others there, as in a spreadsheet. They would stay selected, and the next key
 * replace them all.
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
