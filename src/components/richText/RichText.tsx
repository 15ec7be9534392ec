import { lazy, Suspense } from 'react';
import type { EditorToolbarProps } from './EditorToolbar';
import type { RichTextProps } from './RichTextArea';

// The editor's code is half as large as that of the rest of the window, so it is loaded only when the user begins to write.
const Area = lazy(() => import('./RichTextArea'));
const Toolbar = lazy(() => import('./EditorToolbar'));

/** An editor for text with fonts, lists, tables and pictures. */
export const RichText = (props: RichTextProps) => (
  <Suspense>
    <Area key={props.editorKey} {...props} />
  </Suspense>
);

/** The toolbar of the `RichText` with the same key. It can be anywhere in the window. */
export const RichTextToolbar = (props: EditorToolbarProps) => (
  <Suspense>
    <Toolbar {...props} />
  </Suspense>
);
