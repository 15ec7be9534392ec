import { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { endsWithin } from '../../shared/endsWithin';
import {
  findEditor,
  registerEditor,
  type OpenEditor,
  notifyEditorListeners,
} from '../../store/richText/openEditors';
import { theme } from '../theme/theme';
import { letterExtensions, shownAddress } from './extensions';
import {
  addLineBelowTable,
  pasteCells,
  clearBrowserSelection,
  readPastedText,
  replaceEmptyParagraph,
  unwrapSingleCell,
} from './pasted';
import { toEditable } from './toEditable';
import { serializedToEditable, toHtml } from './toHtml';
import { toCopiedText, toPlainText } from './toPlainText';

const PAUSE_MS = 500;
/** A picture that takes longer to load is inserted without a width. */
const MAX_LOADING_MS = 3000;

export interface WrittenText {
  readonly html: string;
  readonly text: string;
}

export interface TextOptions {
  /** May come from anywhere. `toEditable` cleans it. */
  readonly html: string;
  /** `html` is unchanged output of this editor, so `toEditable` must not rewrite it. */
  readonly isOwn?: boolean;
  /** The stored letter whose pictures the text shows. */
  readonly previewId?: number;
  /** The accessible name. */
  readonly label: string;
  /** Stores a pasted picture ("data:" address) and returns the "cid:" address that replaces it in the text. */
  readonly storePicture?: (address: string) => Promise<string | undefined>;
}

type Given = Pick<TextOptions, 'html' | 'isOwn'>;

const read = ({ html, isOwn }: Given): string => (isOwn ? serializedToEditable(html) : toEditable(html));

let ahead: (Given & { readonly editable: string }) | undefined;

/**
 * Parses a long text before its editor is opened, so that the window can respond between these two steps. The next editor that
 * is opened with the same text uses the result.
 */
export const readAhead = ({ html, isOwn }: Given): void =>
  void (ahead = { html, isOwn, editable: read({ html, isOwn }) });

function takeRead(given: Given): string {
  const isRead = ahead?.html === given.html && ahead.isOwn === given.isOwn;
  const editable = isRead ? ahead!.editable : read(given);
  ahead = undefined;
  return editable;
}

/** The editor of one text. It exists outside of React, so that text, cursor and undo history remain while its tab is hidden. */
export class TextEditor implements OpenEditor {
  readonly editor: Editor;
  /** The document that the owner of the text knows: the one it passed in, or the last one that was reported to it. */
  private known: Node;
  private told: string | undefined;
  /** The last HTML that the owner passed in. The user may have typed more since then. */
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
      // A typed "1." or asterisk must not turn into a list or bold text.
      enableInputRules: false,
      enablePasteRules: false,
      editorProps: {
        attributes: { role: 'textbox', 'aria-multiline': 'true', 'aria-label': label },
        transformPastedHTML: (pasted) => toEditable(pasted, true),
        clipboardTextParser: readPastedText,
        clipboardTextSerializer: toCopiedText,
        transformPasted: (pasted, view) =>
          addLineBelowTable(replaceEmptyParagraph(unwrapSingleCell(pasted), view), view),
        handlePaste: (view, event, pasted) => {
          clearBrowserSelection(view, pasted);
          return pasteCells(view, event, pasted);
        },
        // Ctrl+Home: if the text begins with a table, the browser would place the cursor beside it or not move the cursor at all.
        handleKeyDown: ({ state, dispatch }, { key, ctrlKey, shiftKey, altKey }) => {
          if (key !== 'Home' || !ctrlKey || shiftKey || altKey) return false;
          dispatch(state.tr.setSelection(Selection.atStart(state.doc)).scrollIntoView());
          return true;
        },
        // Dropped files are left to the component around the editor, which attaches them.
        handleDrop: (_view, event) => event.dataTransfer?.types.includes('Files') ?? false,
        handleDOMEvents: {
          // Emoji panels and dictation insert text without key events. If several paragraphs or cells are selected, the browser
          // would replace only the last cell or create new tables, so the text is inserted here.
          beforeinput: ({ state, dispatch }, event) => {
            const { $from, $to, ranges } = state.selection;
            if (event.inputType !== 'insertText' || !event.data) return;
            if (ranges.length === 1 && $from.sameParent($to)) return;
            event.preventDefault();
            dispatch(state.tr.insertText(event.data).scrollIntoView());
          },
          // A click on a link only places the cursor there. Following the link would leave the program.
          click: (_view, event) => {
            if ((event.target as Element).closest('a')) event.preventDefault();
          },
        },
      },
    });
    this.known = this.settle();
    this.editor.on('update', ({ transaction }) => {
      clearTimeout(this.timer);
      // Pasted content is reported at once, because it may exist nowhere else.
      this.timer = setTimeout(this.flush, transaction.getMeta('paste') ? 0 : PAUSE_MS);
    });
    this.editor.on('focus', () => {
      this.usedAt = performance.now();
      notifyEditorListeners();
    });
  }

  /** Lets the editor add its empty line below a table or list now, so that it does not count as a change by the user. */
  private settle(): Node {
    const { state, view } = this.editor;
    view.dispatch(state.tr.setMeta('preventUpdate', true));
    return this.editor.state.doc;
  }

  /** Shows a text that was changed elsewhere. Ignores HTML that this editor itself has reported. */
  load({ html, isOwn }: Given): void {
    if (html === this.given) return;
    this.given = html;
    if (html === this.told) return;
    const parseOptions = { preserveWhitespace: isOwn };
    this.editor.commands.setContent(read({ html, isOwn }), { emitUpdate: false, parseOptions });
    this.known = this.settle();
    this.told = undefined;
  }

  /** Sets the only listener for changes, which is the owner of the text while it is shown. Returns a function that removes it. */
  listen(tell: (written: WrittenText) => void): () => void {
    this.tell = tell;
    notifyEditorListeners();
    return () => {
      this.flush();
      if (this.tell === tell) this.tell = undefined;
      notifyEditorListeners();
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
    // Reports the text even if the user has not changed it, except if it is empty: the editor would report an empty paragraph
    // instead.
    if (this.told === undefined && this.given.trim()) this.tellOwner();
  };

  private tellOwner(): void {
    const { doc } = this.editor.state;
    this.known = doc;
    this.told = toHtml(doc);
    this.tell?.({ html: this.told, text: toPlainText(doc) });
    this.storePictures(doc);
  }

  /** Replaces pasted "data:" pictures by stored ones, or else they would be saved again with each change of the text. */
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
    // Loads the picture before it is shown, or else the text would jump.
    await this.pictureAt(stored).decode();
    if (!this.tell) return;
    const { doc, tr } = this.editor.state;
    doc.descendants(({ attrs }, position) => {
      if (attrs.src === address) tr.setNodeAttribute(position, 'src', stored);
    });
    if (tr.docChanged) this.editor.view.dispatch(tr.setMeta('addToHistory', false));
  }

  private pictureAt(address: string): HTMLImageElement {
    const picture = new Image();
    picture.src = shownAddress(address, this.options.previewId);
    return picture;
  }

  /** The width in pixels for a picture to be inserted: its own, but not wider than a line. 0 if the picture does not load. */
  async widthOfPicture(address: string): Promise<number> {
    const picture = this.pictureAt(address);
    await endsWithin(MAX_LOADING_MS, picture.decode()).catch(() => false);
    return Math.min(picture.naturalWidth, theme.look.size.letterLine);
  }

  readonly focus = (place?: 'end'): void => void this.editor.commands.focus(place);
  readonly holds = (element: Element): boolean => element === this.editor.view.dom;
  readonly isShown = (): boolean => this.tell !== undefined;

  readonly destroy = (): void => {
    clearTimeout(this.timer);
    this.timer = undefined;
    // Tiptap removes its style sheet when no editor is in the document, and does not restore it for hidden editors.
    const sheet = document.querySelector('style[data-tiptap-style]');
    this.editor.destroy();
    if (sheet && !sheet.isConnected) document.head.append(sheet);
  };
}

/** Returns the open editor for this key, or opens a new one. */
export function editorOf(key: string, options: TextOptions): TextEditor {
  const kept = findEditor(key) as TextEditor | undefined;
  if (kept) return kept;
  const editor = new TextEditor(options);
  registerEditor(key, editor);
  return editor;
}
