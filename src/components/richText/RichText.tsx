import { lazy, Suspense } from 'react';
import type { EditorToolbarProps } from './EditorToolbar';
import type { RichTextProps } from './RichTextArea';

// The editor is as large as half the window: it is loaded when somebody begins to write.
const Area = lazy(() => import('./RichTextArea'));
const Toolbar = lazy(() => import('./EditorToolbar'));

/** A text that is being written, with fonts, lists, tables and pictures. */
export const RichText = (props: RichTextProps) => (
  <Suspense>
    <Area key={props.editorKey} {...props} />
  </Suspense>
);

/** The buttons for the `RichText` with the same key; they can stand anywhere. */
export const RichTextToolbar = (props: EditorToolbarProps) => (
  <Suspense>
    <Toolbar {...props} />
  </Suspense>
);
