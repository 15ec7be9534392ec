/*
 * Mounts the real application shell with two small screens, one that reads a letter and one that
 * edits, and gives a caller the means to drive them. `open` stores a text under a key and opens a
 * tab; the screen in that tab finds its text by the same key and reports callbacks to `heard`.
 * Importing the module renders at once, so the document must already have a `#root` element.
 */
import { createRoot } from 'react-dom/client';
import { FileDropArea } from '../../src/components/documents/FileDropArea';
import { cleanLetter } from '../../src/components/letter/cleanLetter';
import { LetterFrame } from '../../src/components/letter/LetterFrame';
import { RichText, RichTextToolbar } from '../../src/components/richText/RichText';
import { parseVisibleHtml } from '../../src/components/visibleHtml/parseVisibleHtml';
import type { Area } from '../../src/components/shell/area';
import { AppRoot } from '../../src/components/shell/AppRoot';
import { joinAreas } from '../../src/components/shell/joinAreas';
import { useTabKey } from '../../src/components/shell/tabPlace';
import { watchClosedTabs } from '../../src/components/shell/watchClosedTabs';
import { createAppStore } from '../../src/store/createAppStore';
import { releaseEditor } from '../../src/store/richText/openEditors';
import { initialUserState } from '../../src/store/user/userState';
import { userActions } from '../../src/store/user/userSlice';

export { cleanLetter };

/** Returns the HTML with which a reply quotes a letter. */
export const quote = (html: string): string => parseVisibleHtml(html, () => true).innerHTML;

/** Arguments of the callbacks that the components below have called. */
export const heard = {
  mailto: [] as string[],
  dropped: [] as string[],
  written: {} as Record<string, { html: string; text: string }>,
};
/** Initial text of each tab. */
const texts: Record<string, { html: string; previewId?: number }> = {};

const Reading = () => (
  <FileDropArea onFiles={(files) => heard.dropped.push(...files.map(({ name }) => name))}>
    <div style={{ overflow: 'auto' }}>
      <p>Начало</p>
      <LetterFrame title="Письмо" {...texts[useTabKey()]!} onMailto={(link) => heard.mailto.push(link)} />
      <p>Конец</p>
    </div>
  </FileDropArea>
);

/**
 * The tab key ties the toolbar to its editor and names the entry in `heard.written`, where each
 * change replaces the one before.
 */
const Writing = () => {
  const key = useTabKey();
  return (
    <div style={{ flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column', padding: 24 }}>
      <RichTextToolbar editorKey={key} kind="letter" pictureOwner={{ isNewMessage: true, messageId: key }} />
      <RichText
        editorKey={key}
        label="Текст"
        {...texts[key]!}
        onChange={(written) => (heard.written[key] = written)}
      />
    </div>
  );
};

const area: Area = {
  screens: [
    { path: '/read/:index', title: 'Чтение', Component: Reading },
    { path: '/write/:index', title: 'Письмо', Component: Writing },
  ],
  // The closed tab's route parameter is used as the editor key, so both must stay the same value.
  onTabClosed: ({ index }) => void releaseEditor(index),
};

const home = { route: '/read/:home', label: 'Начало' };
// Set before rendering, because the home tab is open from the start and reads its text by this
// key.
texts.home = { html: '' };
const store = createAppStore([], { user: { ...initialUserState, homeTab: home, userTabs: [home] } });
watchClosedTabs(store, [area]);
const place = Object.assign(document.createElement('div'), { id: 'root' });
// React gets a new, empty element instead of one that may already have a root.
document.querySelector('#root')!.replaceWith(place);
createRoot(place).render(<AppRoot store={store} areas={joinAreas([area])} />);

/** Opens a tab with the text, or switches to it if it is already open. */
export function open(kind: 'read' | 'write', key: string, html = '', previewId?: number): void {
  // The first text for a key stays: `open('read', 'a', 'new')` shows the old text if "a" was
  // opened before, even as the other kind.
  texts[key] ??= { html, previewId };
  store.dispatch(userActions.createNewTab({ route: `/${kind}/:${key}`, label: key }));
}
