import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { LetterFrame } from '../../src/components/letter/LetterFrame';
import RichTextArea from '../../src/components/richText/RichTextArea';
import type { TextEditor } from '../../src/components/richText/editorOf';
import { toHtml } from '../../src/components/richText/toHtml';
import { toPlainText } from '../../src/components/richText/toPlainText';
import { AppTheme } from '../../src/components/theme/AppTheme';
import { parseVisibleHtml } from '../../src/components/visibleHtml/parseVisibleHtml';
import { sanitizeLetterCommand } from '../../src/components/webApi/sanitizeLetterCommand';
import { findEditor, releaseEditor } from '../../src/store/richText/openEditors';
import type { APIParams } from '../../src/types/webApi';

const screen = document.createElement('div');
screen.style.cssText = 'position: fixed; inset: 0; z-index: 99999; overflow: auto; background: #fff';
document.body.append(screen);
let root: Root | undefined;

const until = async <T,>(look: () => T | null | undefined | false): Promise<T> => {
  for (;;) {
    const found = look();
    if (found) return found;
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
};

function draw(text: ReactNode): void {
  root?.unmount();
  root = createRoot(screen);
  root.render(<AppTheme>{text}</AppTheme>);
}

interface InsertedText {
  /** The element that shows the text. */
  readonly text: HTMLElement;
  /** Everything that would be sent. */
  readonly sent: string;
}

async function edit(html: string, pasted?: string): Promise<InsertedText> {
  releaseEditor('text');
  draw(<RichTextArea editorKey="text" label="Текст" html={html} onChange={() => {}} />);
  const { editor } = await until(() => findEditor('text') as TextEditor | undefined);
  const text = await until(() => screen.querySelector<HTMLElement>('.tiptap'));
  if (pasted !== undefined) editor.view.pasteHTML(pasted, new Event('paste') as ClipboardEvent);
  // The words move once the font for bold text has loaded.
  await document.fonts.ready;
  return { text, sent: toHtml(editor.state.doc) + toPlainText(editor.state.doc) };
}

/** The ways in which HTML from outside gets into a letter. */
const SOURCES: Readonly<Record<string, (html: string) => Promise<InsertedText>>> = {
  async quoted(html) {
    const quote = parseVisibleHtml(`<body>${html}</body>`).innerHTML;
    draw(<LetterFrame title="Цитата" html={`<p id="first">Цитата</p>${quote}`} onMailto={() => {}} />);
    const frame = await until(() => screen.querySelector('iframe'));
    const text = await until(() => frame.contentDocument?.querySelector('p')?.parentElement);
    await text.ownerDocument.fonts.ready;
    await until(() => frame.clientHeight > 0 && frame.clientHeight >= text.scrollHeight);
    return { text, sent: quote };
  },
  async ordered(html) {
    const question = { htmlContent: html, content: '' };
    const order = sanitizeLetterCommand({ kind: 'newLetter', question } as unknown as APIParams);
    const { htmlContent, content } = order.question as typeof question;
    const { text, sent } = await edit(htmlContent);
    return { text, sent: sent + htmlContent + content };
  },
  stored: (html) => edit(html),
  pasted: (html) => edit('<p></p>', html),
};

async function pixelsOf(png: string): Promise<Uint8ClampedArray> {
  const bytes = Uint8Array.from(atob(png), (sign) => sign.charCodeAt(0));
  const picture = await createImageBitmap(new Blob([bytes], { type: 'image/png' }));
  const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
  canvas.drawImage(picture, 0, 0);
  return canvas.getImageData(0, 0, picture.width, picture.height).data;
}

/** Returns the share of visibly different pixels in two PNG images, from 0 to 1. Readable letters fill about a tenth. */
export async function inkBetween(drawn: string, empty: string): Promise<number> {
  const [one, other] = await Promise.all([pixelsOf(drawn), pixelsOf(empty)]);
  let changed = 0;
  for (let place = 0; place < one.length; place += 4)
    if (Math.abs(one[place + 1]! - other[place + 1]!) >= 80) changed++;
  return (changed * 4) / one.length;
}

/** Returns the range of the word in the node, or of the whole node if there is no word. */
function rangeOf(node: Text, word = ''): Range {
  const range = node.ownerDocument.createRange();
  const start = word ? node.data.indexOf(word) : 0;
  range.setStart(node, start);
  range.setEnd(node, word ? start + word.length : node.length);
  return range;
}

export const SOURCE_NAMES = Object.keys(SOURCES);

let secrets: readonly Range[] = [];

/** Inserts HTML through one of `SOURCES`. Returns the reasons why the user cannot see `word` although it is sent. */
export async function insertHtml(source: string, html: string, word: string): Promise<readonly string[]> {
  const { text, sent } = await SOURCES[source]!(html);
  const walker = text.ownerDocument.createTreeWalker(text, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode())
    if (/[\p{L}\p{N}]/u.test(walker.currentNode.nodeValue!)) texts.push(walker.currentNode as Text);
  const holders = texts.filter(({ data }) => data.includes(word));
  secrets = holders.map((node) => rangeOf(node, word));
  if (secrets.length === 0) return sent.includes(word) ? [`sent alone: ${sent}`] : [];
  return secrets.flatMap((secret, place) => {
    const box = secret.getBoundingClientRect();
    const before = texts[texts.indexOf(holders[place]!) - 1];
    if (box.width < 15 || box.height < 6) return ['no room'];
    if (box.left - text.getBoundingClientRect().left > 1500) return ['far to the right'];
    return before && box.top - rangeOf(before).getBoundingClientRect().bottom > 1300 ? ['far below'] : [];
  });
}

/** Scrolls to an occurrence of the word and returns its area in the window, or undefined if there are no more. */
export async function scrollToWord(place: number) {
  const secret = secrets[place];
  if (!secret) return undefined;
  const frame = secret.startContainer.ownerDocument!.defaultView!.frameElement;
  const look = () => {
    const { left, top, width, height } = secret.getBoundingClientRect();
    const { x = 0, y = 0 } = frame?.getBoundingClientRect() ?? {};
    return { x: x + left, y: y + top, width: Math.min(width, 60), height };
  };
  let now = look();
  // Wait until the position is stable, because the iframe of a quotation gets its height in several steps.
  for (let stillFor = 0; stillFor < 3; stillFor++) {
    screen.scrollTop += now.y - innerHeight / 2;
    await new Promise((resolve) => requestAnimationFrame(resolve));
    const next = look();
    if (next.y !== now.y) stillFor = -1;
    now = next;
  }
  return now;
}

/** Makes the word transparent. Uses a CSS highlight, because the editor would undo a change of the text or its elements. */
export function clearLetters(place: number): void {
  const page = secrets[place]!.startContainer.ownerDocument!;
  const view = page.defaultView! as typeof globalThis & Window;
  const sheet = new view.CSSStyleSheet();
  sheet.replaceSync('::highlight(clear) { color: transparent; -webkit-text-fill-color: transparent }');
  page.adoptedStyleSheets = [sheet];
  view.CSS.highlights.set('clear', new view.Highlight(secrets[place]!));
}
