// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { DEFAULT_SIGN_HTML } from '../../constants/mailFooters';
import { flushEditor, releaseEditor } from '../../store/richText/openEditors';
import { toPlainText } from './toPlainText';
import { editorOf, type WrittenText } from './editorOf';

/**
 * The key 'text' ties this editor to the flushEditor and releaseEditor calls below. A test that
 * opens an editor under another key has to flush and release that one itself, as the last test
 * does with 'closed'.
 */
const write = (html: string) => editorOf('text', { html, label: 'Текст' });
afterEach(() => releaseEditor('text'));

/** Returns what the owner receives after something was added to the text. */
function written(html: string): WrittenText {
  const text = write(html);
  const tell = vi.fn<(written: WrittenText) => void>();
  text.listen(tell);
  // Listeners hear of changes, so a marker paragraph goes in at position 0, before the first
  // block, where it leaves the tested content alone. The return line cuts the marker out again.
  text.editor.commands.insertContentAt(0, '<p>!</p>');
  flushEditor('text');
  const { html: all, text: plain } = tell.mock.calls[0]![0];
  return { html: all.replace('<p>!</p>', ''), text: plain.replace(/^!\n\n/, '') };
}

// Each input must already have the form that `toHtml` writes. A paragraph that holds "б" and one
// break in the editor comes out as "б<br><br>", because `withEmptyLines` adds a `br` after a final
// one. Three spaces become two `&nbsp;` and a plain space, while a single space after `</strong>`
// stays plain.
it.each([
  ['a mail signature', DEFAULT_SIGN_HTML],
  ['empty lines', '<p>а</p><p><br></p><p>б<br><br></p>'],
  [
    'pictures with their size',
    '<p><img src="cid:a" alt="Image" style="width: 100%; height: 40px; object-fit: contain;"></p>',
  ],
  ['blanks', '<p>&nbsp; а&nbsp;&nbsp; б<br>&nbsp;в <strong>г</strong> д</p>'],
  ['powers, indices and directions', '<p dir="auto">שלום 10<sup>2</sup> H<sub>2</sub>O</p>'],
  [
    'fonts',
    '<p style="text-align: center;"><span style="color: rgb(204, 69, 51); font-family: Arial; font-size: 24px;">а</span></p>',
  ],
])('gives %s back as they came', (_, html) => {
  // The comparison is exact, so the order of attributes and styles counts, and so does the last
  // semicolon.
  expect(written(html).html).toBe(html);
});

// Paragraphs are parted by an empty line, but lines from `div` elements by a single break. A
// picture between two texts counts as a space, and one at the start adds nothing. A link gets its
// address in angle brackets unless its words already show it, as "b.ru" does.
it.each([
  ['<p>Добрый день!</p><p>Счёт<br>оплачен</p>', 'Добрый день!\n\nСчёт\nоплачен'],
  ['<div>Счёт</div><div>оплачен</div>', 'Счёт\nоплачен'],
  ['<p>10<sup>2</sup>&nbsp;м</p>', '10^2 м'],
  ['<p><img src="cid:a">10<img src="cid:b">000<img src="cid:c"></p>', '10 000'],
  ['<ul><li>а</li><li>б<ol start="3"><li>в</li></ol></li></ul>', '- а\n- б\n  3. в'],
  ['<table><tr><td>а</td><td>б</td></tr><tr><td>в</td><td></td></tr></table>', 'а\tб\nв'],
  [
    '<p><a href="https://b.ru">наш <b>сайт</b></a>, <a href="https://b.ru">b.ru</a></p>',
    'наш сайт <https://b.ru>, b.ru',
  ],
])('writes %s as plain text', (html, text) => {
  // `trimEnd` leaves white space at the end untested, for example after the empty last cell of the
  // table.
  expect(written(html).text.trimEnd()).toBe(text);
});

it.each([
  ['a whole text', 'li', '- раз\n- два\n\nа\tб\n\nсм. сайт <https://b.ru>'],
  ['words of one line', 'a', 'сайт'],
])('copies %s for programs without looks', (_, parts, copied) => {
  const { editor } = write(
    '<ul><li>раз</li><li>два</li></ul><table><tr><td>а</td><td>б</td></tr></table><p>см. <a href="https://b.ru">сайт</a></p>',
  );
  const marked = [...editor.view.dom.querySelectorAll(parts)];
  const from = editor.view.posAtDOM(marked[0]!, 0);
  // The last block is a paragraph, so the size minus 1 is the end of its text. Starting at the
  // first `li` selects everything, whereas starting at the link selects only its word, which is
  // then copied without the address.
  editor.commands.setTextSelection({ from, to: editor.state.doc.content.size - 1 });
  expect(editor.view.serializeForClipboard(editor.state.selection.content()).text).toBe(copied);
});

it('takes pasted plain text line by line, as far as other programs show it', () => {
  const text = write('<p></p>');
  const tell = vi.fn();
  text.listen(tell);
  const event = new Event('paste') as ClipboardEvent;
  text.editor.view.pasteText('Кому:\r\n  Анне\n\nа\tб', event);
  flushEditor('text');
  // A tab is written as four spaces, hence three `&nbsp;` and a plain space, but the plain text
  // keeps the tab itself.
  const lines = ['Кому:', '&nbsp; Анне', '<br>', 'а&nbsp;&nbsp;&nbsp; б'];
  expect(tell).toHaveBeenCalledWith({
    html: lines.map((line) => `<p style="margin: 0px;">${line}</p>`).join(''),
    text: 'Кому:\n  Анне\n\nа\tб',
  });
});

it('keeps words apart that were copied from beside paragraphs, and leaves out what was hidden there', () => {
  const text = write('<p></p>');
  // The first `br` ends the line "б в". The second gets a paragraph of its own, which is empty
  // once `dropLastBreaks` has run, so no extra empty line appears before "д".
  const copied = '<p>а</p><b>б</b> <i>в</i><br><br><span style="display: none">г</span><div>д</div>';
  text.editor.view.pasteHTML(copied, new Event('paste') as ClipboardEvent);
  expect(toPlainText(text.editor.state.doc)).toBe('а\n\nб в\n\nд');
});

it('takes a pasted table with the height of its rows, and goes on writing below it', () => {
  const text = write('<p>Счета:</p><p></p>');
  const tell = vi.fn();
  text.listen(tell);
  const { editor } = text;
  editor.commands.focus('end');
  const copied = '<table><tr><td>2204</td><td> </td><td><p>7 руб.</p></td></tr></table>';
  editor.view.pasteHTML(copied, new Event('paste') as ClipboardEvent);
  editor.commands.insertContent('С уважением');
  flushEditor('text');
  // `fillCells` wraps loose text in paragraphs without margins. The third cell already has a
  // paragraph, which stays as it is.
  const cells = ['<p style="margin: 0px;">2204</p>', '<p style="margin: 0px;"><br></p>', '<p>7 руб.</p>'];
  const row = cells.map((cell) => `<td>${cell}</td>`).join('');
  const html = `<p>Счета:</p><table><tbody><tr>${row}</tr></tbody></table><p>С уважением</p>`;
  expect(tell).toHaveBeenCalledWith(expect.objectContaining({ html }));
});

it('keeps the colour that a whole part or row of a text has, and that of one paragraph or link in it', () => {
  const lines = '<p>а</p><p style="color: rgb(0, 9, 0)">б</p><ul><li>в<ul><li>г</li></ul></li></ul>';
  const links = '<p><a href="https://b.ru" style="color: rgb(9, 9, 0)">д</a><a href="https://c.ru">е</a></p>';
  const row = '<table><tr style="color: rgb(0, 0, 9)"><td>ж</td></tr></table>';
  const html = `<div style="color: rgb(9, 0, 0)">${lines}${links}${row}</div>`;
  const colours = [...write(html).editor.view.dom.querySelectorAll('span')].map(
    ({ textContent, style }) => `${textContent} ${style.color}`,
  );
  // A colour passes down only to parts without their own, so "ж" takes that of its row and not
  // that of the `div`. The link "е" has none and gets the link colour of the theme instead of the
  // inherited one.
  expect(colours).toEqual([
    ...['а rgb(9, 0, 0)', 'б rgb(0, 9, 0)', 'в rgb(9, 0, 0)', 'г rgb(9, 0, 0)'],
    ...['д rgb(9, 9, 0)', 'е rgb(12, 115, 206)', 'ж rgb(0, 0, 9)'],
  ]);
});

it('names a pasted picture by its address in the store as soon as it is there, also after undo and redo', async () => {
  const DATA = 'data:image/png;base64,AA==';
  HTMLImageElement.prototype.decode = () => Promise.resolve();
  // Holds back the answer of the store, so that the test can type while the picture is still being
  // stored.
  let stored!: (address: string) => void;
  const storePicture = vi.fn(() => new Promise<string>((resolve) => (stored = resolve)));
  const text = editorOf('text', { html: '<p>а</p>', label: 'Текст', storePicture });
  const tell = vi.fn<(written: WrittenText) => void>();
  text.listen(tell);
  const { editor } = text;
  editor.view.pasteHTML(`<p>б<img src="${DATA}"></p>`, new Event('paste') as ClipboardEvent);
  await vi.waitFor(() => expect(storePicture).toHaveBeenCalledWith(DATA));
  expect(tell.mock.lastCall![0].html).toContain(DATA);
  editor.commands.insertContent('в');
  flushEditor('text');
  stored('cid:1');
  await vi.waitFor(() => expect(text.editor.getHTML()).toContain('src="cid:1"'));
  // One undo takes back the paste as well. The redo must then bring the picture back with its
  // stored address, without storing it a second time.
  editor.commands.undo();
  expect(text.editor.getHTML()).not.toContain('img');
  editor.commands.redo();
  flushEditor('text');
  expect(tell.mock.lastCall![0].html).toContain('src="cid:1"');
  expect(storePicture).toHaveBeenCalledTimes(1);
});

it('takes over a text that has changed elsewhere, but not an older state of its own', () => {
  const text = write('<p>а</p>');
  const tell = vi.fn();
  text.listen(tell);
  text.editor.commands.insertContentAt(2, 'б');
  // This equals the state before "б" was typed, so it must not undo the typing, which has not been
  // reported yet.
  text.load({ html: '<p>а</p>' });
  flushEditor('text');
  expect(tell).toHaveBeenCalledWith({ html: '<p>аб</p>', text: 'аб' });
  text.load({ html: '<p>аб</p>' });
  text.load({ html: '<p>в</p>' });
  expect(text.editor.getText()).toBe('в');
  flushEditor('text');
  // The loaded "в" came from outside and is not reported back.
  expect(tell).toHaveBeenCalledTimes(1);
});

it('keeps blanks in view in texts that are still open when another one is closed behind other tabs', () => {
  const { dom } = write('<p>а  б</p>').editor.view;
  editorOf('closed', { html: '', label: 'Текст' });
  releaseEditor('closed');
  // The element joins the document only after the other editor is released, so that the release
  // happens while this one is out of the document.
  document.body.append(dom);
  expect(getComputedStyle(dom).whiteSpace).toBe('break-spaces');
  dom.remove();
});
