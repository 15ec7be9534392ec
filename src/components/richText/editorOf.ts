import { Editor } from '@tiptap/core';
import { findEditor, keepEditor, type OpenEditor } from '../../store/richText/openEditors';
import { letterExtensions } from './extensions';
import { readPastedText, replaceEmptyParagraph } from './pasted';
import { toEditable } from './toEditable';
import { toPlainText } from './toPlainText';

const PAUSE_MS = 500;

export interface WrittenText {
  readonly html: string;
  readonly text: string;
}

export interface TextOptions {
  /** From anywhere: it is cleaned here. */
  readonly html: string;
  /** The stored letter whose pictures the text shows. */
  readonly previewId?: number;
  /** The accessible name. */
  readonly label: string;
}

/** Other programs show no line for an empty paragraph, nor for the last break in one. */
const withEmptyLines = (html: string): string => html.replace(/(<p(?: [^>]*)?>|<br>)<\/p>/g, '$1<br></p>');

/** They also show several blanks as one, and none where a line begins. */
const withBlanks = (html: string): string =>
  html.replace(/<pre.*?<\/pre>|(<[^>]*>)([^<]+)/gs, (whole, tag?: string, text = '') => {
    if (!tag) return whole;
    const blanks = /^<(p|h\d|br)\b/.test(tag) ? /^ | (?= )/g : / (?= )/g;
    return tag + (text as string).replaceAll('\t', '    ').replace(blanks, '&nbsp;');
  });

/** What is written under a key: the same text, cursor and undo history whenever its tab is shown again. */
export class TextEditor implements OpenEditor {
  readonly editor: Editor;
  private html: string;
  /** What the owner has given last; it may be older than what was typed since. */
  private given: string;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private tell: ((written: WrittenText) => void) | undefined;

  constructor({ html, previewId, label }: TextOptions) {
    this.given = html;
    this.editor = new Editor({
      extensions: letterExtensions(previewId),
      content: toEditable(html),
      // Who writes "1." or an asterisk means what is written.
      enableInputRules: false,
      enablePasteRules: false,
      editorProps: {
        attributes: { role: 'textbox', 'aria-multiline': 'true', 'aria-label': label },
        transformPastedHTML: (pasted) => toEditable(pasted, true),
        clipboardTextParser: readPastedText,
        transformPasted: replaceEmptyParagraph,
        // Files are attached by whoever stands around the editor.
        handleDrop: (_view, event) => event.dataTransfer?.types.includes('Files') ?? false,
        handleDOMEvents: {
          // A click puts the cursor into a link; following it would lead out of the program.
          click: (_view, event) => {
            if ((event.target as Element).closest('a')) event.preventDefault();
          },
        },
      },
    });
    this.settle();
    this.html = this.written().html;
    this.editor.on('update', () => {
      clearTimeout(this.timer);
      this.timer = setTimeout(this.flush, PAUSE_MS);
    });
  }

  /** The line that the editor adds below a table or list is no change by the user. */
  private settle(): void {
    const { state, view } = this.editor;
    view.dispatch(state.tr.setMeta('preventUpdate', true));
  }

  private written(): WrittenText {
    return {
      html: withBlanks(withEmptyLines(this.editor.getHTML())),
      text: toPlainText(this.editor.state.doc),
    };
  }

  /** Takes over a text that has changed elsewhere. What the editor itself has handed over changes nothing. */
  load(html: string): void {
    if (html === this.given) return;
    this.given = html;
    if (html === this.html) return;
    this.editor.commands.setContent(toEditable(html), { emitUpdate: false });
    this.settle();
    this.html = this.written().html;
  }

  /** Only one listener hears of changes: the owner of the text, for as long as it is shown. */
  listen(tell: (written: WrittenText) => void): () => void {
    this.tell = tell;
    return () => {
      this.flush();
      if (this.tell === tell) this.tell = undefined;
    };
  }

  readonly flush = (): void => {
    if (this.timer === undefined) return;
    clearTimeout(this.timer);
    this.timer = undefined;
    const written = this.written();
    if (written.html === this.html) return;
    this.html = written.html;
    this.tell?.(written);
  };

  readonly focus = (place?: 'end'): void => void this.editor.commands.focus(place);
  readonly holds = (element: Element): boolean => element === this.editor.view.dom;

  readonly destroy = (): void => {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.editor.destroy();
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
