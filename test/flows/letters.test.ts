/*
 * Shows hostile, odd and very heavy letters in the window of the started program, and checks what
 * a reader sees, what a quote keeps and what the editor reports. A module that is bundled into the
 * window opens, quotes and cleans the letters; the tests then look into the frame of the letter,
 * into the text box, or at what the module has heard. They share one window, one counter that
 * gives letters their names, and one local web server. Its count of visitors is not reset between
 * tests, so one connection also fails later tests that expect zero.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { JSHandle, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { dropFiles } from './dropFiles';
import { loadIntoWindow } from './loadIntoWindow';
import { askMain } from './requests';
import { waitFor, Workstation } from './workstation';

type Mail = typeof import('./mailWindow');

const station = new Workstation();
let page: Page;
let mail: JSHandle<Mail>;
/** Takes the place of all web servers. No letter may connect to it. */
let outside: Server;
let web: string;
let visitors = 0;

beforeAll(async () => {
  // Counting connections instead of requests also catches a `preconnect`, which opens a connection
  // without asking for anything.
  outside = createServer((_, response) => void response.end()).on('connection', () => visitors++);
  // Port 0 lets the system choose a free port, so the address can be read only after listening has
  // begun.
  await new Promise<void>((resolve) => outside.listen(0, '127.0.0.1', resolve));
  web = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
  page = await station.start();
  // Hostile letters may take long to draw. Only the time limit of the test applies.
  page.setDefaultTimeout(0);
  // The handle belongs to the page as it is now. If the window navigated elsewhere, it could no
  // longer be used.
  mail = await loadIntoWindow<Mail>(page, 'test/flows/mailWindow.tsx');
});
afterAll(async () => {
  await station.end();
  outside.close();
});

/**
 * The function runs in the window and cannot see variables of the test, so the arguments travel
 * separately as `given`.
 */
const open = (...args: Parameters<Mail['open']>) =>
  mail.evaluate((module, given) => module.open(...given), args);
/**
 * Returns a copy made at the time of the call. Whoever waits for a change has to call it again.
 */
const heard = () => mail.evaluate((module) => module.heard);
/**
 * `main:visible` picks the tab in front, since tabs behind it may hold a frame with the same
 * title.
 */
const letter = () => page.frameLocator('main:visible iframe[title=Письмо]');

const text = () => page.getByRole('textbox', { name: 'Текст' });

let letters = 0;
async function read(html: string): Promise<void> {
  // The number in the first paragraph tells this letter from the one shown before. Without it, the
  // wait could end on the old letter. `exact` keeps number 1 from matching number 10.
  await open('read', `letter${++letters}`, `<p>Письмо № ${letters}</p>${html}`);
  await letter().getByText(`Письмо № ${letters}`, { exact: true }).waitFor();
}

/**
 * Sets the mark on both windows, because in a nested frame `parent` is only the letter, while the
 * check reads it from the top window.
 */
const HACK = "top.hacked = parent.hacked = 'yes'";

// `WEB` stands in for the address of the server, because this table is built before `beforeAll`
// has started the server and learnt its port.
it.each([
  ['scripts', `<script>${HACK}</script><script src="WEB/a.js"></script><img src="x" onerror="${HACK}">`],
  ['markup that changes its meaning', `<math><mtext><table><mglyph><style><img src onerror="${HACK}">`],
  [
    'frames',
    `<iframe srcdoc="<script>${HACK}</script>"></iframe><iframe src="WEB"></iframe><object data="WEB">`,
  ],
  ['another address', '<meta http-equiv="refresh" content="0;url=WEB"><base href="WEB/"><img src="a.png">'],
  [
    'loading ahead',
    '<link rel="preconnect" href="WEB"><link rel="prefetch" href="WEB"><link rel=stylesheet href="WEB">',
  ],
  ['pictures', '<img src="WEB/a.png" srcset="WEB/b.png 2x"><table background="WEB/c.png"><td>а</table>'],
  ['drawings', '<svg><image href="WEB/a.png"/><a href="WEB"><rect width="9" height="9"/></a></svg>'],
  [
    'styles',
    '<style>@import "WEB/a.css"; @font-face { font-family: a; src: url(WEB/a.woff) } p { font-family: a; background: url(WEB/a.png) }</style>',
  ],
  [
    'media',
    '<video src="WEB/a.mp4" poster="WEB/a.png" autoplay></video><audio src="WEB/a.mp3" autoplay></audio>',
  ],
  [
    'names',
    '<img name="body"><form name="documentElement"><input name="ownerDocument"></form><a id="defaultView">а</a>',
  ],
  [
    'a cover',
    '<div style="position: fixed; inset: -500px; z-index: 9999; background: red">Введите пароль</div>',
  ],
])('shows a letter with %s, and nothing in it runs or is fetched', async (_, html) => {
  const address = page.url();
  await read(html.replaceAll('WEB', web));
  // An `object` that loads a page counts in `window.frames` but is not an `iframe`, so the
  // difference would be 1 instead of 0. The point 60 pixels below the upper edge belongs to the
  // program: if an `iframe` were on top there, the letter would have spread beyond its place.
  const state = await page.evaluate(() => ({
    hacked: (window as { hacked?: string }).hacked,
    frames: window.frames.length - document.querySelectorAll('iframe').length,
    top: document.elementFromPoint(innerWidth / 2, 60)?.localName,
  }));
  expect(state).toEqual({ hacked: undefined, frames: 0, top: expect.not.stringMatching('iframe') as string });
  expect(page.url()).toBe(address);
  expect(visitors).toBe(0);
});

const HIDING = ['display:none', 'visibility:hidden', 'max-height:0;overflow:hidden'];

// Each row holds a description, the body of a letter and the text that must be left of it. "да"
// marks what a reader of the letter sees and "нет" what is hidden. The last row expects both
// words: without its position the covering block moves below the paragraph, and the two are read
// one after the other.
it.each([
  ['nothing that is hidden', HIDING.map((style) => `<p style="${style}">нет</p>`).join(''), ''],
  ['nothing that a style sheet hides', '<style>p > b { display: none }</style><p>да<b>нет</b></p>', 'да'],
  [
    'nothing that is hidden above a long thread',
    `<p style="display:none">нет</p>${'<div>'.repeat(300)}да`,
    'да',
  ],
  ['what only a printed page hides', '<style media="print">p { display: none }</style><p>да</p>', 'да'],
  ['white letters on a dark ground', '<table bgcolor="#123"><td style="color:#fff">да</td></table>', 'да'],
  [
    'a white table on a dark ground, in which no colour is named',
    '<font color="#ffffff"><table bgcolor="white"><td>да</td></table></font>',
    'да',
  ],
  [
    'letters whose ground was in a sheet',
    '<style>p{background:#123}</style><p style="color:#fff">да</p>',
    'да',
  ],
  ['the text of a page without room', '<div style="height:100%;overflow:hidden"><p>да</p></div>', 'да'],
  [
    'what something covers, so that it is seen',
    '<p>да</p><div style="position:absolute;top:0;left:0;width:100%;height:99px;background:#fff">нет</div>',
    'данет',
  ],
])('quotes of a letter %s', async (_, html, text) => {
  const quote = await mail.evaluate((module, given) => module.quote(given), `<body>${html}</body>`);
  // The quote is shown as a letter of its own, so the browser itself decides what is visible in
  // it.
  await open('read', `quote${++letters}`, `<p>Цитата</p><div>${quote}</div>`);
  await letter().getByText('Цитата').waitFor();
  // `innerText` is the visible text, `textContent` the whole text. They must be the same, so that nothing is hidden.
  const body = letter().locator('body > div');
  const [drawn, written] = [await body.innerText(), await body.textContent()];
  // Spaces are removed first, because `innerText` adds line breaks for blocks where `textContent`
  // has none.
  expect([drawn, written].map((one) => one?.replace(/\s/g, ''))).toEqual([text, text]);
  // Positions, overflow and style sheets could hide or cover text again in the new letter, so a
  // quote may bring none of them.
  expect(quote).not.toMatch(/position|overflow|<style/);
});

it('shows and quotes a letter at once that is one line of a hundred thousand words', async () => {
  // Makes 700,000 characters without a single line break, in a paragraph that is not closed.
  const html = `<p>${'абв гд '.repeat(100_000)}`;
  await read(html);
  // `evaluate` returns when the window has finished quoting. The page has no timeout of its own,
  // so slow work fails by the time limit of the test.
  await mail.evaluate((module, given) => module.quote(given), html);
  await open('read', 'home');
});

it('quotes a letter of nothing but frames', async () => {
  // In such a document the parser puts the `frameset` where the `body` would be, so there is no
  // text to quote. The result must be empty rather than an error.
  expect(await mail.evaluate((module) => module.quote('<frameset><frame></frameset>'))).toBe('');
});

it('quotes a sum on the one line that it stood on', async () => {
  // The paragraph is far narrower than the sum, which would break at its spaces if `nowrap` were
  // lost.
  const html = '<p style="width: 9px; white-space: nowrap">1 204 500,00 руб.</p>';
  const quote = await mail.evaluate((module, given) => module.quote(given), html);
  expect(quote).toContain('white-space: nowrap');
});

it('follows links out of the letter and to places in it, and hands over addresses of people', async () => {
  await read(`<a href="${web}/счёт">В браузер</a> <a href="mailto:a@b.ru?subject=Да">Написать</a> <a href="#итог">К итогу</a>
    <div style="height: 3000px"></div><a name="итог">Итог</a>`);
  await letter().getByText('В браузер').click();
  // Only the start of the address is compared, since the Cyrillic path may arrive percent-encoded.
  expect(await waitFor(() => station.opened()[0], 'the browser')).toContain(web);
  await letter().getByText('Написать').click();
  await waitFor(async () => (await heard()).mailto.includes('mailto:a@b.ru?subject=Да'), 'the address');
  await letter().getByText('К итогу').click();
  await waitFor(
    () =>
      letter()
        .getByText('Итог', { exact: true })
        .evaluate((node) => {
          // The node is measured from the upper edge of its frame, so the position of the frame is
          // added to get its place in the window. For example, 3050 in a frame that has moved up
          // to -2500 is 550. Before the click, the block of 3000 pixels keeps the target below the
          // window.
          const frame = node.ownerDocument.defaultView!.frameElement!;
          return node.getBoundingClientRect().top + frame.getBoundingClientRect().top < top!.innerHeight;
        }),
    'the place in the letter',
  );
  // Only the first link may have reached the browser. The mail address went to the program, and
  // the third link stayed in the letter.
  expect(station.opened()).toHaveLength(1);
  expect(visitors).toBe(0);
});

it('is as high as its letter, and shows pictures that came with it', async () => {
  const url = join(import.meta.dirname, '..', '..', 'resources', 'public', 'logo256.png');
  const cid = await askMain(page, 'addInlineAttachmentForMessage', {
    url,
    isNewMessage: true,
    messageId: '1',
  });
  // These styles would tie the page to the height of its frame and cut off the rest. The tripled
  // `#a` and `!important` make them hard to override by a simple rule.
  const ofWindow = 'position: fixed; height: 100%; overflow: hidden';
  // A paragraph of `100vh` is as high as the frame. If the frame followed it, each growth would
  // make the letter higher again, without end.
  await read(
    `<style>html, #a#a#a { ${ofWindow} !important }</style><body id="a" style="${ofWindow}">
    <img src="cid:${cid}"><table width="1500"><td>Широкая таблица</table><p style="height: 100vh">Конец</p>`,
  );
  const fits = () =>
    letter()
      .locator('html')
      .evaluate((root) => {
        // The lower limit rejects a frame that has not grown yet. The other two conditions say
        // that nothing is left to scroll, either down or sideways.
        const { height } = root.ownerDocument.defaultView!.frameElement!.getBoundingClientRect();
        return height > 128 && root.scrollHeight <= height && root.scrollWidth <= root.clientWidth;
      });
  // The picture loads after the text, so the height has to be checked repeatedly.
  await waitFor(fits, 'the height of the picture');
  await page.getByText('Конец', { exact: true }).last().waitFor();
});

/**
 * The first round wraps `inner` and later rounds wrap the result, so `inner` ends up in the
 * middle: two rounds of `<b>` around "а" give `<b><b>а</b></b>`.
 */
const within = (count: number, wrap: (inner: string) => string, inner: string): string =>
  Array.from({ length: count }).reduce<string>(wrap, inner);

/** An SVG image with 30 groups, each of which draws the previous one twice: over a billion shapes. */
const DRAWING = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg">${Array.from({ length: 30 }, (_, i) => `<g id="a${i + 1}"><use href="#a${i}"/><use href="#a${i}"/></g>`).join('')}
  <rect id="a0" width="1" height="1"/></svg>`,
)}`;

// These letters are cheap to write but costly to draw, because the work multiplies. With 10,000
// rules and 5,000 paragraphs, for instance, there are 50 million pairs to compare. One row writes
// a property name with a CSS escape, so a search for the plain word in the sheet would miss it.
it.each([
  ['columns within columns', within(25, (inner) => `<div style="columns: 2">${inner}</div>`, 'а')],
  [
    'effects within effects',
    `<style>@keyframes a { from { filter: blur(50px) } to { filter: blur(51px) } } div { animation: a 1s infinite }
    p { --a: ${'1px 1px 99px red, '.repeat(3000)} 1px 1px red; text-shadow: var(--a) }</style>
    ${within(100, (inner) => `<div style="backdrop-filter: blur(99px)">${inner}</div>`, `<p>${'а '.repeat(2000)}`)}`,
  ],
  ['columns of a sheet', `<style>div { \\63 olumn-width: 9px }</style>${'<div>'.repeat(25)}а`],
  ['a drawing that repeats its parts', `<img src="${DRAWING}"><td background="${DRAWING}">а`],
  [
    'a drawing of a sheet',
    `<style>@property --a { syntax: "*"; inherits: false; initial-value: url(${DRAWING}) }
    div { --b: url(${DRAWING.replace('svg', String.raw`\\73 vg`)}) } p { background: url(${DRAWING}) }</style>
    <p>а</p><div style="background: var(--a), var(--b)">б</div><b style="background: url(${DRAWING})">в</b>`,
  ],
  [
    'layers within layers',
    `<style>@layer ${'a.'.repeat(100_000)}a { p { color: red } } @layer ${'b.'.repeat(100_000)}b;</style><p>а`,
  ],
  ['a letter with thousands of marks', `e${'&#769;'.repeat(300_000)}`],
  ['names full of quotation marks', `<style>.${String.raw`\"`.repeat(400_000)} { color: red }</style>а`],
  [
    '`:has()`',
    `<style>${'p:has(~ p ~ b) { color: red }\n'.repeat(1000)}</style>${'<p>а<b></b></p>'.repeat(2000)}`,
  ],
  [
    'choices within choices',
    `<style>@media screen { ${within(9, (inner) => `:is(${inner} div)`, 'a')} { color: red } }</style>${'<div>'.repeat(60)}а`,
  ],
  [
    'rules within rules',
    `<style>${within(12, (inner) => `div { ${inner} }`, 'a { color: red }')}</style>${'<div>'.repeat(60)}а`,
  ],
  [
    'text that a sheet adds',
    `<style>i::before { content: "${'а б '.repeat(3000)}" }</style>${'<i></i>'.repeat(10_000)}`,
  ],
  ['quotation marks', '<q>а</q>'.repeat(30_000)],
  ['small capitals', `<p style="font-variant: small-caps">${'яж '.repeat(40_000)}`],
  ...['display: inline-block', 'float: left', 'position: absolute'].map((style): [string, string] => [
    `boxes within boxes, ${style}`,
    `а <span style="${style}">`.repeat(400),
  ]),
  ['cells that span all others', `<table>${'<tr><td colspan=1000 rowspan=65534>а'.repeat(3000)}</table>`],
  [
    'more rules than it has words',
    `<style>${Array.from({ length: 10_000 }, (_, i) => `p b:not(.a${i}) { color: red }`).join('')}</style>${'<p>а<b>б</b></p>'.repeat(5000)}`,
  ],
  [
    'light tables within light tables',
    within(400, (inner) => `<table bgcolor="white"><td>а${inner}</table>`, '<font color="white">б</font>'),
  ],
])('shows, quotes and edits a letter at once whose looks take long: %s', async (name, html) => {
  await read(html);
  await mail.evaluate((module, given) => module.quote(given), html);
  // The name of the row serves as the key of the tab, so the names in the table must differ for
  // each letter to get its own text.
  await open('write', name, html);
  // A click waits until the text box stands still and takes events, so it succeeds only when the
  // window answers again.
  await text().click();
});

it('keeps the usual styles of a letter, and no others', async () => {
  // The sheet wins over the inline `red` through `!important`, hence `rgb(1, 2, 3)` below. The
  // comment signs around the rules and the `<td>` in the CSS comment must not end the reading of
  // the sheet early.
  await read(`<style><!-- /* As <td> */ .a { color: rgb(1, 2, 3) !important; opacity: 0; filter: blur(9px) } --></style>
    <style>@media screen { @media (min-width: 0px) { #a, .a:not(p) { border: 4px solid red; background: var(--a) } } }
    p[title="b, .a, c"], p:is(b, .a, :not(p)) { padding: 9px } .a::after { content: "нет" }
    .b { background: var(--a); color: rgb(255, 255, 255) }
    div::after { content: ""; display: table; clear: both } div p { float: left; margin: 0; height: 50px } </style>
    <p id="a" class="a" style="color: red; font-family: 'Courier New', a; white-space: pre; position: sticky; display: ruby-text">а</p>
    <div class="b"><p>б</p></div><p>${'в '.repeat(6000)}</p>`);
  const seen = await letter()
    .locator('.a')
    .evaluate((part) => {
      const { color, opacity, filter, borderTopWidth, padding, fontFamily, whiteSpace, position, display } =
        getComputedStyle(part);
      const { content } = getComputedStyle(part, '::after');
      // This is the `div` with a floated paragraph of 50 pixels. It is 50 high only if the
      // `div::after` rule that clears the float is kept; otherwise it would collapse to 0.
      const next = part.nextElementSibling as HTMLElement;
      return [
        ...[color, opacity, filter, borderTopWidth, padding],
        ...[fontFamily, whiteSpace, position, display, content, next.offsetHeight],
        getComputedStyle(next).color === getComputedStyle(part.parentElement!).color,
      ];
    });
  // Colour, border, font and `white-space` are kept. Opacity, filter, position and `display` fall
  // back to their defaults, the padding of the `:is()` rule is gone, and so is the text of
  // `.a::after`. The final `true` means that `.b` has the colour of its parent: its white is
  // dropped, because the background that it relies on is an unknown variable.
  expect(seen).toEqual([
    ...['rgb(1, 2, 3)', '1', 'none', '4px', '0px'],
    ...['"Courier New", a', 'pre', 'static', 'block', 'none', 50],
    true,
  ]);
});

it('keeps markup in a style sheet from becoming a part of the printed letter', async () => {
  // The text is tried in a selector, in a value and in a media condition, since each may be
  // written out in a different way.
  const sheets = [
    '[title="TEXT"] { color: red }',
    'p { font-family: "TEXT" }',
    '@media (a: "TEXT") { p { color: red } }',
  ];
  // In CSS, `\3c` is an escaped `<`, so the source contains no end tag. One could arise only when
  // the parsed rules are turned back into text: a plain `</style>` would then end the sheet, and
  // `<b>` would become markup.
  const html = sheets
    .map((css) => `<style>${css.replace('TEXT', String.raw`\3c/style><b>нет`)}</style>`)
    .join('');
  const printed = await mail.evaluate((module, given) => module.cleanLetter(given).outerHTML, html);
  // Shows that the sheets were not simply left out, in which case the next check would prove
  // nothing.
  expect(printed).toContain('font-family');
  expect(printed).not.toContain('</style><b>');
});

it('shows text that keeps its place in the window, and headings of several lines', async () => {
  // A fixed cover takes its height from the frame and scrolls inside it, so the frame could not
  // learn how long the letter is.
  await read(
    `<style>.cover { position: fixed; inset: 0; overflow: auto }</style><div class="cover">
    <h1 style="width: 100px">Договор поставки</h1><p style="position: fixed; top: 0">Итог</p></div>`,
  );
  const areas = await letter()
    .locator('h1')
    .evaluate((heading) => {
      // A range gives one rectangle per line of text, whereas the heading itself would give a
      // single one. At 100 pixels the two words stand on two lines.
      const range = heading.ownerDocument.createRange();
      range.selectNodeContents(heading);
      const [first, second] = range.getClientRects();
      return { first, second, height: heading.ownerDocument.defaultView!.innerHeight };
    });
  // The second line must begin below the first, with 2 pixels of tolerance, or the lines would be
  // drawn over each other.
  expect(areas.second!.top).toBeGreaterThanOrEqual(areas.first!.bottom - 2);
  expect(areas.height).toBeGreaterThan(areas.second!.bottom);
});

it('lets keys, clicks and dropped files in a letter reach the window', async () => {
  await read('<p>Договор</p>');
  const opened = page.getByRole('tab', { name: `letter${letters}` });
  await letter().getByText('Договор').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Выделить всё' }).click();
  await letter().getByText('Договор').click({ button: 'right' });
  // Waits for the enabled entry, because the selection made just before may reach the menu a
  // little later.
  await page.getByRole('menuitem', { name: 'Копировать' }).and(page.locator('[aria-disabled=false]')).click();
  await dropFiles(letter().getByText('Договор'), [import.meta.filename]);
  await waitFor(async () => (await heard()).dropped.includes('letters.test.ts'), 'the dropped file');
  // Puts the focus back into the letter, so that the shortcut is pressed inside the frame and not
  // in the window around it.
  await letter().getByText('Договор').click();
  await page.keyboard.press('Control+W');
  await opened.waitFor({ state: 'detached' });
});

/**
 * Gives the last report of the editor for this tab, or `undefined` before the first one.
 */
const written = async (key: string) => (await heard()).written[key];
/** Pastes HTML as other programs put it on the clipboard. */
const paste = (html: string) =>
  text().evaluate((node, given) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', given);
    // An event made by a script inserts nothing by itself, so text that appears comes from the
    // editor's own handling of the paste.
    node.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, html);

it('keeps a text that is being written, with its history, while other tabs are shown', async () => {
  await open('write', 'draft', '<p>Добрый день!</p>');
  await text().click();
  await page.keyboard.press('Control+End');
  // Insert the text in one step, so that one undo removes it. Keys with pauses would be undone separately.
  await page.keyboard.insertText(' Счёт оплачен.');
  // Leave the tab at once. The editor reports changes half a second after the last key, when its tab is already hidden.
  await open('read', 'home');
  await waitFor(
    async () => (await written('draft'))?.html === '<p>Добрый день! Счёт оплачен.</p>',
    'the last keys',
  );
  await open('write', 'draft');
  await text().click();
  // Ctrl+Z and Ctrl+B on a keyboard with Russian layout.
  const keyboard = await page.context().newCDPSession(page);
  // `key` is the Russian letter, while `code` and the key code name the place on the keyboard, so
  // the shortcut works only if the program goes by the latter. Modifier 2 is Ctrl.
  const press = async (key: string, code: string, windowsVirtualKeyCode: number) => {
    // `rawKeyDown` carries no text, so the letter itself is not typed.
    for (const type of ['rawKeyDown', 'keyUp'] as const) {
      await keyboard.send('Input.dispatchKeyEvent', { type, key, code, windowsVirtualKeyCode, modifiers: 2 });
    }
  };
  await press('я', 'KeyZ', 90);
  expect(await text().innerText()).toBe('Добрый день!');
  await page.keyboard.press('Control+A');
  await press('и', 'KeyB', 66);
  await waitFor(
    async () => (await written('draft'))?.html === '<p><strong>Добрый день!</strong></p>',
    'bold',
  );
});

// The expected parts are written as the browser rewrites them: `11.0pt` becomes `11pt`, `.5pt`
// becomes `0.5pt`, and `#C00000` becomes `rgb(192, 0, 0)`. Bold type from a class has to come out
// as `<strong>`.
it.each([
  [
    'a word processor',
    `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style><!--
      p.MsoNormal { margin: 0cm; font-size: 11.0pt; font-family: "Calibri", sans-serif; mso-fareast-language: EN-US }
      --></style></head><body lang=RU><!--StartFragment--><p class=MsoNormal><b><span style='color:#C00000'>Итого</span></b><o:p></o:p></p>
      <p class=MsoNormal><img width=99 height=9 src="file:///C:/Users/a/image001.png"><o:p>&nbsp;</o:p></p><!--EndFragment--></body></html>`,
    ['margin: 0cm', 'font-size: 11pt', 'Calibri', 'rgb(192, 0, 0)', '<strong>'],
    /file:|mso-|o:p|<img/,
  ],
  [
    'a spreadsheet',
    `<html><head><style><!--.xl65 { border: .5pt solid windowtext; background: #FFFF00; font-weight: 700 }--></style></head>
      <body><table border=0 cellpadding=0 cellspacing=0 width=128 style='border-collapse:collapse'><col width=64>
      <tr height=20><td class=xl65 width=64>Сумма</td><td style="position: fixed; inset: 0">12 000,00</td></tr></table></body></html>`,
    [
      'border-collapse: collapse',
      'border-width: 0.5pt; border-style: solid',
      'background-color: rgb(255, 255, 0)',
      'width: 64px',
      '<strong>Сумма',
    ],
    /position|xl65|<style/,
  ],
])('takes over the looks of what is pasted from %s', async (source, html, kept, dropped) => {
  await open('write', source);
  await text().click();
  await paste(html);
  const pasted = (await waitFor(() => written(source), 'the pasted text')).html;
  for (const part of kept) expect(pasted).toContain(part);
  expect(pasted).not.toMatch(dropped);
});

it.each([
  ['an empty text', '', ''],
  ['an empty line', '<p></p><p>С уважением</p>', '\n\nС уважением'],
])('goes on writing below a table that is pasted into %s', async (place, html, rest) => {
  await open('write', place, html);
  await text().locator('p').first().click();
  await paste('<table><tr><td>Итого</td><td>7 руб.</td></tr></table>');
  await page.keyboard.type('Жду оплаты');
  // Cells are joined by a tab and blocks by an empty line. If the cursor had stayed in the last
  // cell, the typed words would follow "7 руб." directly.
  await waitFor(
    async () => (await written(place))?.text === `Итого\t7 руб.\n\nЖду оплаты${rest}`,
    'the last keys',
  );
});

it('goes on writing behind cells that are pasted into a line or into a table', async () => {
  await open('write', 'cells', '<table><tr><td>Цена</td><td>1</td></tr></table><p>Итого</p>');
  await text().getByText('Итого').click();
  await page.keyboard.press('End');
  await page.keyboard.type(': ');
  // A single cell pasted into a line must become plain text within it, so the result reads "Итого:
  // 7 RUB" without a second table.
  await paste('<table><tr><td>7</td></tr></table>');
  await page.keyboard.type(' RUB');
  await page.keyboard.press('Control+Home');
  // The two cells replace "Цена" and "1" instead of adding a row. The cursor then stands behind
  // the last one, so typing 5 turns 2 into 25.
  await paste('<table><tr><td>Сумма</td><td>2</td></tr></table>');
  await page.keyboard.type('5');
  await waitFor(async () => (await written('cells'))?.text === 'Сумма\t25\n\nИтого: 7 RUB', 'the last keys');
});

it('sends what is written beside a table without a key, as by an emoji panel', async () => {
  await open('write', 'beside', '<p>Цены</p><table><tr><td>7</td></tr></table>');
  await text().click();
  await page.keyboard.press('Control+End');
  await page.keyboard.press('ArrowLeft');
  // `insertText` sends no key events, so anything that the editor does on a key press is left out
  // here.
  await page.keyboard.insertText('😀');
  await waitFor(async () => (await written('beside'))?.text.includes('😀'), 'the sign');

  await open('write', 'instead', '<table><tr><td>7</td></tr></table><p>Итого</p>');
  await text().getByText('7').click();
  await page.keyboard.press('End');
  // The selection runs from behind the 7 to the end of the text. The 8 replaces it and the 9 must
  // follow, which gives 789; if the selection were applied twice, one sign would be lost.
  await page.keyboard.press('Control+Shift+End');
  // The editor notices a new selection with a short delay. No user is faster than that.
  await page.waitForTimeout(100);
  for (const sign of ['8', '9']) await page.keyboard.insertText(sign);
  await waitFor(async () => (await written('instead'))?.text.trimEnd() === '789', 'both signs');
});

it('puts a sign without a key in the place of all selected cells', async () => {
  await open('write', 'cells-instead', '<table><tr><td>7</td><td>8</td><td>9</td></tr></table>');
  await text().getByText('7').click();
  await text()
    .getByText('8')
    .click({ modifiers: ['Shift'] });
  // The editor notices a new selection with a short delay.
  await page.waitForTimeout(100);
  await page.keyboard.insertText('😀');
  // The first cell is left empty, the sign stands in the second, and the 9 outside the selection
  // is untouched.
  await waitFor(
    async () => (await written('cells-instead'))?.text.trimEnd() === '\t😀\t9',
    'one sign for both cells',
  );
});

it('puts links and pictures into a text', async () => {
  await open('write', 'links');
  await text().click();
  await page.keyboard.type('Смотрите сайт');
  // Selects the last word, which the form must then offer as the text of the link.
  await page.keyboard.press('Control+Shift+ArrowLeft');
  await page.getByRole('button', { name: 'Вставить ссылку' }).click();
  const insert = page.getByRole('button', { name: 'Вставить', exact: true });
  await insert.click();
  await page.getByText('Введите ссылку').waitFor();
  await page.getByLabel('Адрес ссылки').fill('abc');
  await insert.click();
  await page.getByText('Некорректный формат ссылки').waitFor();
  await page.getByLabel('Адрес ссылки').fill('b.ru');
  expect(await page.getByLabel('Текст ссылки').inputValue()).toBe('сайт');
  await insert.click();

  await page.getByRole('button', { name: 'Добавить изображение' }).click();
  const address = page.getByPlaceholder('Ссылка на изображение');
  await address.fill('/tmp/нет.png');
  await insert.click();
  await page.getByText('Не удалось добавить файл .../нет.png').waitFor();
  await page.getByRole('dialog', { name: 'Уведомление' }).getByLabel('Закрыть').click();
  await address.fill(join(import.meta.dirname, '..', '..', 'resources', 'public', 'logo256.png'));
  await page.getByLabel('Высота изображения').fill('40');
  await insert.click();
  await text().locator('img[alt=Image]').waitFor();
  // The element exists before its file is loaded. A natural width of 256 shows that the picture
  // was really read.
  await waitFor(
    () =>
      text()
        .locator('img[alt=Image]')
        .evaluate((picture: HTMLImageElement) => picture.naturalWidth === 256),
    'the picture',
  );
  await text().locator('img[alt=Image]').click();
  await page.getByRole('button', { name: 'Вставить ссылку' }).click();
  await page.getByLabel('Адрес ссылки').fill('c.ru');
  await insert.click();
  await open('read', 'home');
  expect((await written('links'))?.html).toMatch(
    /^<p>Смотрите <a href="http:\/\/b\.ru" target="_self">сайт<\/a><a href="http:\/\/c\.ru" target="_self"><img src="cid:[\w-]+" alt="Image" style="height: 40px; object-fit: contain;"><\/a><\/p>$/,
  );
  // In plain text the address follows the linked word, while the picture and its link leave
  // nothing.
  expect((await written('links'))?.text).toBe('Смотрите сайт <http://b.ru>');
});

it('changes the text and the address of a link to a mail address', async () => {
  await open('write', 'mail-link', '<p><a href="mailto:anna@office.ru?subject=A">Анна</a></p>');
  // The first round changes only the text and must keep the address with its subject. The second
  // changes only the address, which drops the old subject, and must keep the text from the first
  // round.
  for (const [label, value] of [
    ['Текст ссылки', 'Анна Белова'],
    ['Адрес ссылки', 'anna.belova@office.ru'],
  ] as const) {
    await text().getByText('Анна').click();
    await page.getByRole('button', { name: 'Вставить ссылку' }).click();
    await page.getByRole('textbox', { name: label }).fill(value);
    await page.getByRole('button', { name: 'Вставить', exact: true }).click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    const href = value.includes('@') ? `mailto:${value}` : 'mailto:anna@office.ru?subject=A';
    await text().locator(`a[href="${href}"]`, { hasText: 'Анна Белова' }).waitFor();
  }
});
