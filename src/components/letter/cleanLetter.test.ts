// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { readMailto } from '../../shared/mail/readMailto';
import { bodyOf, cleanForEditing, cleanLetter } from './cleanLetter';

/**
 * Uses cleanForEditing because cleanLetter would replace web pictures with notes. Reading
 * innerHTML also closes open tags, as the table case shows.
 */
const cleanHtml = (html: string): string => bodyOf(cleanForEditing(html)).innerHTML;

// Each pair holds the input and the expected body. In the case with fields, the text input gives "
// б ", the hidden one gives nothing and the select gives " д ", hence the two spaces in the
// middle. In the last pair, 1000 exceeds the limit and becomes 99, while 9 stays.
it.each([
  ['<p onclick="a()">б<script>a()</script></p>', '<p>б</p>'],
  ['<a href="javascript:a()">б</a>', '<a>б</a>'],
  ['<a href=" java\nscript:a()">б</a>', '<a>б</a>'],
  ['<a href="file:///etc/passwd">б</a>', '<a>б</a>'],
  ['<a href="//b.ru">б</a>', '<a>б</a>'],
  ['<a href="quorvex://sign/x">б</a>', '<a>б</a>'],
  ['<a href="mailto:a@b.ru" target="_top">б</a>', '<a href="mailto:a@b.ru">б</a>'],
  ['<form action="https://b.ru"><input name="pin">Ваш PIN<button>б</button></form>', 'Ваш PINб'],
  ['<input value="б"><input type="hidden" value="в"><select><option>г<option selected>д</select>', ' б  д '],
  ['<meta http-equiv="refresh" content="0;url=https://b.ru"><base href="https://b.ru">б', 'б'],
  ['<iframe src="https://b.ru"></iframe><object data="a.swf"></object><embed src="a">б', 'б'],
  ['<svg><a href="https://b.ru"><text>б</text></a></svg>', ''],
  ['<img src="file:///C:/a.png" srcset="https://b.ru 2x" onerror="a()">', '<img>'],
  ['<img name="body" src="data:text/html,б">', '<img name="user-content-body">'],
  ['<img src="data:image/svg+xml;base64,PHN2Zy8+">', '<img>'],
  [
    '<table><tbody><tr><td colspan="1000" rowspan="9">б',
    '<table><tbody><tr><td colspan="99" rowspan="9">б</td></tr></tbody></table>',
  ],
])('leaves of %s what does no harm', (html, clean) => {
  expect(cleanHtml(html)).toBe(clean);
});

it('keeps places in a letter together with the links to them', () => {
  const root = cleanLetter('<a href="#итог">б</a><a name="итог"></a><map name="m"></map><img usemap="#m">');
  // Compares the two ends with each other instead of spelling out the prefix that both receive. If
  // only one were renamed, the link would lead nowhere.
  expect(root.querySelector('a')!.getAttribute('href')).toBe(
    `#${root.querySelector('a[name]')!.getAttribute('name')}`,
  );
  expect(root.querySelector('img')!.getAttribute('usemap')).toBe(
    `#${root.querySelector('map')!.getAttribute('name')}`,
  );
});

it('keeps white letters on a dark ground, but not on a background picture, which is not shown', () => {
  const body = (attributes: string) =>
    cleanLetter(`<body text="#fff" ${attributes}>б`).querySelector('body')!;
  // The ground colour is kept, so the white text stays readable and its attribute remains.
  expect(body('bgcolor="#003"').outerHTML).toBe('<body text="#fff" bgcolor="#003">б</body>');
  expect(body('background="https://b.ru/night.jpg"').hasAttribute('text')).toBe(false);
});

it('looks for the pictures of a letter in that letter, whatever their address says', () => {
  const shown = (source: string) =>
    cleanLetter(`<img src="${source}">`, 7).querySelector('img')!.getAttribute('src');
  expect(shown('cid:logo')).toBe('cid:logo?letter=7');
  // The question mark inside the address is escaped to %3F, so "letter=5" becomes part of the
  // picture's name and only the appended 7 selects a letter.
  expect(shown('cid:logo?letter=5')).toBe('cid:logo%3Fletter=5?letter=7');
  const held = (attributes: string) => cleanLetter(`<p><img src="https://b.ru/a.png" ${attributes}></p>`, 7);
  expect(held('alt="Схема"').textContent).toBe('Картинка не загружена: Схема');
  // A side of 1 pixel is below the minimum of 8, so the picture loses its address but no note
  // takes its place.
  expect(held('width="1" height="1"').querySelector('p')!.innerHTML).toBe('<img width="1" height="1">');
  // Without a mayTakeFrom callback no letter is allowed, so the id 5 is dropped.
  expect(cleanHtml('<img src="cid:logo?letter=5">')).toBe('<img src="cid:logo">');
  // For editing, web pictures keep their address, unlike in cleanLetter.
  expect(cleanHtml('<img src="https://b.ru/a.png">')).toBe('<img src="https://b.ru/a.png">');
});

// The cases cover a value split only at its first "=", a comma inside a quoted name that does not
// separate addresses, and a lone percent sign that is kept as it is.
it.each([
  ['mailto:a@b.ru', { To: ['a@b.ru'], Cc: [], Subject: '' }],
  [
    'MAILTO:a@b.ru,%D0%B8@%D0%B1.%D1%80%D1%84?Subject=1%2B1=2&cc=c@d.ru&bcc=e@f.ru',
    { To: ['a@b.ru', 'и@б.рф'], Cc: ['c@d.ru'], Subject: '1+1=2' },
  ],
  [
    'mailto:%22Белова, Анна%22 <e@f.ru>, Борис<b@b.ru>?cc=Анна%20<c@d.ru>',
    { To: ['e@f.ru', 'b@b.ru'], Cc: ['c@d.ru'], Subject: '' },
  ],
  ['mailto:?to=a@b.ru&subject=100%', { To: ['a@b.ru'], Cc: [], Subject: '100%' }],
])('reads the letter that %s describes', (link, letter) => {
  // A filled extra field would fail toEqual, so the second case also checks that bcc is left out.
  expect(readMailto(link)).toEqual(letter);
});
