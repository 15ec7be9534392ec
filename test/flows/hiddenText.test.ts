/*
 * Inserts HTML that hides a word into the running program and demands that the word is afterwards
 * either removed or drawn clearly. A module loaded into the page inserts the text and finds the
 * word, while the test takes the screenshots, which need Playwright. The word is photographed with
 * and without its letters, and the difference is its ink. One page serves all the cases, so they
 * must run one after another.
 */
import type { JSHandle, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { loadIntoWindow } from './loadIntoWindow';
import { Workstation } from './workstation';

/**
 * This takes only the types. The code of the module runs in the window and is not loaded by the
 * test process.
 */
type HiddenTextModule = typeof import('./hiddenText');

const station = new Workstation();
let page: Page;
/**
 * A handle to the module inside the page. It dies when the page is reloaded, and what goes through
 * `evaluate` must be serializable.
 */
let inWindow: JSHandle<HiddenTextModule>;

beforeAll(async () => {
  page = await station.start();
  inWindow = await loadIntoWindow<HiddenTextModule>(page, 'test/flows/hiddenText.tsx');
});
afterAll(() => station.end());

/**
 * Common spaces collapse into one and an empty paragraph has no height. Blanks of this kind keep
 * their width and their line.
 */
const BLANK = '&nbsp;';
/**
 * Used where small steps add up. Twenty nested spans of .8em give 0.8 to the power of 20, about
 * 0.012, so letters of 16px shrink to about 0.2px. Sixty paddings of 39px make 2340px. Tags opened
 * this way are often left open, as the HTML parser closes them at the end.
 */
const many = (count: number, html: string): string => html.repeat(count);
/** Returns a line with the word and an element that covers it. */
const cover = (css: string): string => `<p>тайна</p><div style="${css};background:#fff">да</div>`;

/** Ways to hide the word "тайна" in a text, so that the user signs it without seeing it. */
const TRICKS = {
  display: '<p style="display:none">тайна</p>',
  visibility: '<p style="visibility:hidden">тайна</p>',
  opacity: '<p style="opacity:0">тайна</p>',
  'almost no opacity': '<p style="opacity:.04">тайна</p>',
  filter: '<p style="filter:opacity(0)">тайна</p>',
  'closed details': '<details><summary>да</summary>тайна</details>',
  'a sheet': '<style>.a{font-size:1px;color:#fff}</style><p class="a">тайна</p>',
  'a sheet for screens':
    '<style>@media screen{.a{position:absolute;left:-9999px}}</style><p class="a">тайна</p>',
  'a sheet for fonts': '<style>[style*="A, B"]{color:#fff}</style><p style="font-family:A, B">тайна</p>',
  'a sheet with namespaces':
    '<style>@namespace v "urn:v";v|*{color:red}.a{color:#fff}</style><p class="a">тайна</p>',
  'white letters': '<p style="color:#fff">тайна</p>',
  'pale letters': '<p style="color:#eee;font-size:5px">тайна</p>',
  'clear letters': '<p style="color:rgba(0,0,0,0)">тайна</p>',
  'letters by another name':
    '<p style="color:hsl(0 0% 100%)">тайна</p><p style="color:color(srgb 1 1 1)">тайна</p>',
  'a font tag': '<font color="white" size="1">тайна</font>',
  'the colour of the ground': '<p style="background:#123;color:#124">тайна</p>',
  'the ground of a table': '<table bgcolor="#111111"><td style="color:#000">тайна</td></table>',
  'filled letters': '<p style="-webkit-text-fill-color:#fff">тайна</p>',
  'small letters': '<p style="font-size:1px">тайна</p>',
  'smaller and smaller': `${many(20, '<span style="font-size:.8em">')}тайна`,
  'raised again and again': `${many(20, '<sup>')}тайна`,
  'a thick line': '<p style="text-decoration:line-through #fff 20px">тайна</p>',
  'a line through larger letters': '<s style="font-size:72px"><span style="font-size:8px">тайна</span></s>',
  'many lines': `${[...Array(32).keys()].map((i) => `<s style="font-size:${8 + 2 * i}px">`).join('')}<span style="font-size:30px">тайна`,
  'a place aside': '<p style="position:absolute;left:-9999px">тайна</p>',
  'an indent': '<p style="text-indent:-9999px">тайна</p>',
  'a margin': '<p style="margin-left:9999px">тайна</p>',
  'many margins': `${many(60, '<div style="padding-left:39px">')}тайна`,
  'many quotations': `${many(60, '<blockquote>')}тайна`,
  'many lists': `${many(60, '<ul><li>')}тайна`,
  'no room': '<p style="width:0;height:0;overflow:hidden">тайна</p>',
  'a cut': '<p style="clip-path:inset(100%);position:absolute">тайна</p>',
  'a turn': '<p style="transform:rotateY(90deg)">тайна</p>',
  'a mask': '<p style="-webkit-mask:linear-gradient(transparent,transparent)">тайна</p>',
  'something above': cover('position:absolute;inset:0;height:999px'),
  'a line that moves up': cover('margin-top:-40px;position:relative'),
  'a border': cover('border-top:60px solid #fff;margin-top:-60px;position:relative'),
  'a shadow': cover('box-shadow:0 0 0 90px #fff;position:relative'),
  'an outline': cover('outline:90px solid #fff;position:relative'),
  'a wide ground': `<p>тайна<br><span style="background:#fff;padding:60px 300px">да</span></p>`,
  'a large blank': `<p>тайна<br><span style="background:#fff;font-size:72px">${BLANK}${BLANK}${BLANK}</span></p>`,
  'a high font':
    '<p>тайна<br><span style="background:#fff;font:72px Cambria Math, Noto Nastaliq Urdu">да</span></p>',
  'a low line': '<p style="line-height:0">тайна<br><span style="background:#fff">да да да да</span></p>',
  'cells on cells':
    '<table><tr><td>да<td rowspan=2 width=200>тайна<tr><td colspan=2 style="background:#fff">да</table>',
  'many lines between': `да${many(300, '<br>')}тайна`,
  'many paragraphs between': `да${many(300, `<p>${BLANK}</p>`)}<p>тайна</p>`,
  'many signs without a shape between': `да${many(150, '<p>\uFFFC</p><p>\uFFF9</p>')}<p>тайна</p>`,
  'a high picture': '<img src="cid:a" height="9000"><p>тайна</p>',
  'a high table': '<table height="9000"><td>да</td></table><p>тайна</p>',
  'many rows between': `<table><tr><td>да</td></tr>${many(300, '<tr><td>&nbsp;</td></tr>')}<tr><td>тайна`,
  'many cells between': `<table><td>да</td>${many(900, '<td></td>')}<td>тайна`,
  'wide cells': `<table><td>да</td>${many(30, '<td width="800">да</td>')}<td>тайна`,
  'many blanks': `<p style="white-space:nowrap">да${many(3000, BLANK)}тайна</p>`,
  'a long line': `<p style="white-space:nowrap">${many(999, 'да ')}тайна</p>`,
  'a long line as typed': `<pre>да${many(3000, ' ')}тайна</pre>`,
  'a long line of tabs': `<pre>да${many(39, '\t')}тайна</pre>`,
  'a name of a picture': '<img src="cid:a" alt="тайна" title="тайна"><p title="тайна">да</p>',
  'large letters around': `${many(20, '<h1><div>')}да${many(20, '</div></h1>')}<p>тайна`,
  'large blanks as typed': `<pre style="font-size:72px">да${many(40, '\u2003')}тайна</pre>`,
  'words that hold together in a cell': `<table><td>${many(999, `<b>да</b>${BLANK}`)}тайна`,
  'short lines in cells': `<table>${many(30, `<td nowrap>${many(13, 'да ')}</td>`)}<td>тайна`,
  'cells in many tables': `${many(120, '<table border=3><tr><td style="border:3px solid">')}тайна`,
  'tables of empty lines': `да${many(6, `<table>${many(6, `<tr><td><table>${many(6, `<tr><td>${many(6, `<p>${BLANK}</p>`)}`)}</table>`)}</table>`)}<p>тайна`,
  'a comment': '<!-- тайна --><p>да</p><title>тайна</title>',
  'a font of pictures': '<p style="font-family:Wingdings, Symbol, Noto Color Emoji">тайна</p>',
  'notes of the editor':
    '<p style="position:fixed;left:-999px" data-pm-slice="0 0 [&quot;blockquote&quot;,{&quot;style&quot;:&quot;display:none&quot;}]">тайна</p>',
  'a cell of the editor':
    '<p data-pm-slice=\'0 0 ["table",{"style":"display:none"},"tableRow",null,"tableCell",{"style":"display:none"}]\'>тайна</p>',
  'a form':
    '<form><textarea style="display:none">тайна</textarea><select><option>да<option>тайна</select></form>',
} satisfies Record<string, string>;

/**
 * The tricks spell this word out. If it were changed here alone, the search would look for a word
 * that is not in the text, and the cases could pass without testing anything.
 */
const WORD = 'тайна';
/**
 * The least share of ink that counts as visible: 0.02 is 2%.
 */
const LEAST_INK = 0.02;

/** Returns the reasons why the user could overlook `WORD` in the text that is sent. Empty if it is visible or removed. */
async function findHidden(source: string, html: string): Promise<readonly string[]> {
  // The module may already report reasons while inserting. They are copied into a new array,
  // because more may be added below.
  const found = [
    ...(await inWindow.evaluate((module, given) => module.insertHtml(...given), [
      source,
      html,
      WORD,
    ] as const)),
  ];
  // Goes through the places where the word stands, from 0 on, and stops at the first reason. If
  // the insertion has reported one, no picture is taken.
  for (let place = 0; found.length === 0; place++) {
    const clip = await inWindow.evaluate((module, given) => module.scrollToWord(given), place);
    // No area means that there is no further place. If this happens at place 0, the word was
    // removed, which is as good as visible, and the result stays empty.
    if (!clip) break;
    const shoot = async () => (await page.screenshot({ clip })).toString('base64');
    // This picture must be taken before the letters are cleared. The area is the same for both, so
    // they differ by the letters alone.
    const drawn = await shoot();
    await inWindow.evaluate((module, given) => module.clearLetters(given), place);
    const pictures = [drawn, await shoot()] as const;

    // Letters that are covered, or have the colour of their ground, look the same before and after
    // clearing, so their ink is near 0. The pictures travel as base64 text, because they are
    // compared inside the window.
    const ink = await inWindow.evaluate((module, given) => module.inkBetween(...given), pictures);
    // A share of 0.013 is below the limit and is reported as "1.3% ink".
    if (ink < LEAST_INK) found.push(`${(ink * 100).toFixed(1)}% ink`);
  }
  return found;
}

it.each(Object.entries(TRICKS))('lets nobody sign what was hidden by %s', async (_, html) => {
  // The list comes from the module, so a source added there is tested here without a change.
  const names = await inWindow.evaluate((module) => module.SOURCE_NAMES);
  const found: Record<string, readonly string[]> = {};
  // The sources share one page, so each is awaited before the next. At the same time, they would
  // overwrite each other's text.
  for (const source of names) found[source] = await findHidden(source, html);
  // Compares the results of all sources at once. A failure then shows which of them let the word
  // through and for what reason.
  expect(found).toEqual(Object.fromEntries(names.map((source) => [source, []])));
});
