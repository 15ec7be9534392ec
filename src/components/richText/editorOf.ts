import { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { findEditor, keepEditor, type OpenEditor, tellOfEditors } from '../../store/richText/openEditors';
import { letterExtensions, shownAddress } from './extensions';
import {
  addLineBelowTable,
  pasteCells,
  placeCursorAnew,
  readPastedText,
  replaceEmptyParagraph,
  takeOutOfOnlyCell,
} from './pasted';
import { toEditable } from './toEditable';
import { asWritten, toHtml } from './toHtml';
import { toCopiedText, toPlainText } from './toPlainText';

const PAUSE_MS = 500;

export interface WrittenText {
  readonly html: string;
  readonly text: string;
}

export interface TextOptions {
  /** From anywhere: it is cleaned here. */
  readonly html: string;
  /** An editor of this program has handed it over, and nobody else has had it since: it comes back as it was written. */
  readonly isOwn?: boolean;
  /** The stored letter whose pictures the text shows. */
  readonly previewId?: number;
  /** The accessible name. */
  readonly label: string;
  /** Stores a pasted picture, a "data:" address, and gives the "cid:" address that replaces it in the text. */
  readonly storePicture?: (address: string) => Promise<string | undefined>;
}

type Given = Pick<TextOptions, 'html' | 'isOwn'>;

const read = ({ html, isOwn }: Given): string => (isOwn ? asWritten(html) : toEditable(html));

let ahead: (Given & { readonly editable: string }) | undefined;

/** Does the first half of the work for the next editor with this text. */
export const readAhead = ({ html, isOwn }: Given): void =>
  void (ahead = { html, isOwn, editable: read({ html, isOwn }) });

function takeRead(given: Given): string {
  const isRead = ahead?.html === given.html && ahead.isOwn === given.isOwn;
  const editable = isRead ? ahead!.editable : read(given);
  ahead = undefined;
  return editable;
}

/** What is written under a key: the same text, cursor and undo history whenever its tab is shown again. */
export class TextEditor implements OpenEditor {
  readonly editor: Editor;
  /** What the owner knows of: what he has given, or was told last. */
  private known: Node;
  private told: string | undefined;
  /** What the owner has given last; it may be older than what was typed since. */
  private given: string;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private tell: ((written: WrittenText) => void) | undefined;
  private readonly storing = new Set<string>();
  usedAt = 0;

  constructor(private readonly options: TextOptions) {
    const { html, isOwn, previewId, label } = options;
    this.given = html;
    this.editor = new Editor({
      extensions: letterExtensions(previewId),
      content: takeRead({ html, isOwn }),
      parseOptions: { preserveWhitespace: isOwn },
      // Who writes "1." or an asterisk means what is written.
      enableInputRules: false,
      enablePasteRules: false,
      editorProps: {
        attributes: { role: 'textbox', 'aria-multiline': 'true', 'aria-label': label },
        transformPastedHTML: (pasted) => toEditable(pasted, true),
        clipboardTextParser: readPastedText,
        clipboardTextSerializer: toCopiedText,
        transformPasted: (pasted, view) =>
          addLineBelowTable(replaceEmptyParagraph(takeOutOfOnlyCell(pasted), view), view),
        handlePaste: (view, event, pasted) => {
          placeCursorAnew(view, pasted);
          return pasteCells(view, event, pasted);
        },
        // By itself the browser goes beside a table that the text begins with, or nowhere.
        handleKeyDown: ({ state, dispatch }, { key, ctrlKey, shiftKey, altKey }) => {
          if (key !== 'Home' || !ctrlKey || shiftKey || altKey) return false;
          dispatch(state.tr.setSelection(Selection.atStart(state.doc)).scrollIntoView());
          return true;
        },
        // Files are attached by whoever stands around the editor.
        handleDrop: (_view, event) => event.dataTransfer?.types.includes('Files') ?? false,
        handleDOMEvents: {
          // Emoji panels and dictation press no keys, and browsers make new tables when a selection begins in one and ends behind it.
          // Of several selected cells they know the last one.
          beforeinput: ({ state, dispatch }, event) => {
            const { $from, $to, ranges } = state.selection;
            if (event.inputType !== 'insertText' || !event.data) return;
            if (ranges.length === 1 && $from.sameParent($to)) return;
            event.preventDefault();
            dispatch(state.tr.insertText(event.data).scrollIntoView());
          },
          // A click puts the cursor into a link; following it would lead out of the program.
          click: (_view, event) => {
            if ((event.target as Element).closest('a')) event.preventDefault();
          },
        },
      },
    });
    this.known = this.settle();
    this.editor.on('update', ({ transaction }) => {
      clearTimeout(this.timer);
      // What was pasted may exist nowhere else.
      this.timer = setTimeout(this.flush, transaction.getMeta('paste') ? 0 : PAUSE_MS);
    });
    this.editor.on('focus', () => {
      this.usedAt = performance.now();
      tellOfEditors();
    });
  }

  /** The line that the editor adds below a table or list is no change by the user. */
  private settle(): Node {
    const { state, view } = this.editor;
    view.dispatch(state.tr.setMeta('preventUpdate', true));
    return this.editor.state.doc;
  }

  /** Takes over a text that has changed elsewhere. What the editor itself has handed over changes nothing. */
  load({ html, isOwn }: Given): void {
    if (html === this.given) return;
    this.given = html;
    if (html === this.told) return;
    const parseOptions = { preserveWhitespace: isOwn };
    this.editor.commands.setContent(read({ html, isOwn }), { emitUpdate: false, parseOptions });
    this.known = this.settle();
    this.told = undefined;
  }

  /** Only one listener hears of changes: the owner of the text, for as long as it is shown. */
  listen(tell: (written: WrittenText) => void): () => void {
    this.tell = tell;
    tellOfEditors();
    return () => {
      this.flush();
      if (this.tell === tell) this.tell = undefined;
      tellOfEditors();
    };
  }

  readonly flush = (): void => {
    if (this.timer === undefined) return;
    clearTimeout(this.timer);
    this.timer = undefined;
    if (!this.editor.state.doc.eq(this.known)) this.tellOwner();
  };

  readonly handOver = (): void => {
    this.flush();
    // An empty letter stays one.
    if (this.told === undefined && this.given.trim()) this.tellOwner();
  };

  private tellOwner(): void {
    const { doc } = this.editor.state;
    this.known = doc;
    this.told = toHtml(doc);
    this.tell?.({ html: this.told, text: toPlainText(doc) });
    this.storePictures(doc);
  }

  /** Or else each change of the text would write out all pasted pictures again. */
  private storePictures(doc: Node): void {
    if (!this.options.storePicture) return;
    const pasted = new Set<string>();
    doc.descendants(({ attrs: { src } }) => {
      if (typeof src === 'string' && src.startsWith('data:')) pasted.add(src);
    });
    for (const address of pasted) {
      if (this.storing.has(address)) continue;
      this.storing.add(address);
      this.storePicture(address)
        .catch((error: unknown) => console.error(error))
        .finally(() => this.storing.delete(address));
    }
  }

  private async storePicture(address: string): Promise<void> {
    const stored = await this.options.storePicture!(address);
    if (!stored) return;
    // Loaded before it is shown, or else the text would jump.
    const picture = new Image();
    picture.src = shownAddress(stored, this.options.previewId);
    await picture.decode();
    if (!this.tell) return;
    const { doc, tr } = this.editor.state;
    doc.descendants(({ attrs }, position) => {
      if (attrs.src === address) tr.setNodeAttribute(position, 'src', stored);
    });
    if (tr.docChanged) this.editor.view.dispatch(tr.setMeta('addToHistory', false));
  }

  readonly focus = (place?: 'end'): void => void this.editor.commands.focus(place);
  readonly holds = (element: Element): boolean => element === this.editor.view.dom;
  readonly isShown = (): boolean => this.tell !== undefined;

  readonly destroy = (): void => {
    clearTimeout(this.timer);
    this.timer = undefined;
    // The library takes it away when no text is in view, and does not put it back for those that are shown again.
    const sheet = document.querySelector('style[data-tiptap-style]');
    this.editor.destroy();
    if (sheet && !sheet.isConnected) document.head.append(sheet);
  };
}

/** The editor that is kept under the key, or a new one with this text. */
export function editorOf(key: string, options: TextOptions): TextEditor {
  const kept = findEditor(key) as TextEditor | undefined;
  if (kept) return kept;
  const editor = new TextEditor(options);
  keepEditor(key, editor);
  return editor;
}
