import { styled } from '@mui/material/styles';
import { EditorContent } from '@tiptap/react';
import { useEffect, useEffectEvent, useState } from 'react';
import { findEditor } from '../../store/richText/openEditors';
import { LINE_HEIGHT } from '../letter/letterPage';
import { HIGHEST_PICTURE_PX } from '../visibleHtml/allowedStyles';
import { editorOf, readAhead, type TextOptions, type WrittenText } from './editorOf';

const Area = styled('div')(({ theme: { look, typography } }) => ({
  flex: 1,
  display: 'flex',
  flexDirection: 'column',
  minWidth: 0,
  ...typography.body1,
  lineHeight: LINE_HEIGHT,
  '& > div': { flex: 1, display: 'flex', flexDirection: 'column' },
  // The text looks as it does when the letter is read.
  '& .tiptap': {
    flex: 1,
    outline: 'none',
    '& > :not(table)': { maxWidth: look.size.letterLine },
    '& a': { color: look.link.onPaper },
    '& img': { maxHeight: HIGHEST_PICTURE_PX, objectFit: 'contain' },
    '& img:not([style*=width])': { maxWidth: '100%' },
    '& .ProseMirror-selectednode': { outline: `2px solid ${look.focus.color}` },
    '& blockquote': { margin: '0 0 0 8px', paddingLeft: 12, borderLeft: `2px solid ${look.line.strong}` },
  },
}));

/** Number of characters from which opening a text takes noticeably long. */
const LONG = 100_000;

export interface RichTextProps extends TextOptions {
  /** Identifies the text, which is kept until `releaseEditor`, even while other tabs are shown. */
  readonly editorKey: string;
  /** Focuses the text whenever it is shown. */
  readonly autoFocus?: boolean;
  /** Called half a second after the last key, at once after pasting, when the text is hidden, and on `flushEditor`. */
  readonly onChange: (written: WrittenText) => void;
}

/** Parses, opens and shows a long text in separate steps, so that the window can respond in between. */
export default function RichTextArea(props: RichTextProps) {
  const { html, isOwn, editorKey } = props;
  const [isReady, setIsReady] = useState(() => html.length < LONG || findEditor(editorKey) !== undefined);
  const open = useEffectEvent(() => void editorOf(editorKey, props));
  useEffect(() => {
    if (isReady) return;
    let timer: ReturnType<typeof setTimeout>;
    const doNext = ([step, ...others]: readonly (() => void)[]): void => {
      timer = setTimeout(() => {
        step!();
        if (others.length > 0) doNext(others);
      });
    };
    doNext([() => readAhead({ html, isOwn }), () => open(), () => setIsReady(true)]);
    return () => clearTimeout(timer);
  }, [isReady, html, isOwn]);
  return <Area>{isReady && <Text {...props} />}</Area>;
}

function Text({ editorKey, autoFocus, onChange, ...options }: RichTextProps) {
  // Called only once. If the component rendered again after `releaseEditor`, while its tab closes, `editorOf` would open a new
  // editor.
  const [text] = useState(() => editorOf(editorKey, options));
  const tell = useEffectEvent(onChange);
  const { html, isOwn } = options;

  useEffect(() => text.listen((written) => tell(written)), [text]);
  useEffect(() => text.load({ html, isOwn }), [text, html, isOwn]);
  useEffect(() => {
    if (autoFocus) text.focus();
  }, [text, autoFocus]);
  return <EditorContent editor={text.editor} />;
}
