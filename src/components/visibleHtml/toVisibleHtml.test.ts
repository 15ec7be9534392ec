// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { toVisibleHtml } from './toVisibleHtml';

/**
 * The source goes into a plain `div` without attributes. `toVisibleHtml` can then return its copy
 * of that `div`, so `innerHTML` holds only the cleaned content and no wrapper.
 */
const unhidden = (html: string): string => {
  const root = document.createElement('div');
  root.innerHTML = html;
  return toVisibleHtml(root).innerHTML;
};

// Each row holds the end of the test's name, the source and the exact HTML expected. For example,
// a right padding of 9px reaches the least gap of 4px, so a space follows "10" and the result is
// "10 000", not "10000".
it.each([
  ['lines', '<span style="display: block">10</span>000', '<div>10</div>000'],
  [
    'parts side by side',
    '<p style="display: flex"><b>10</b><i>000</i></p>',
    '<div><div><b>10</b></div><div><i>000</i></div></div>',
  ],
  ['unknown lines', '<section>10</section><aside>000</aside>', '<div>10</div><div>000</div>'],
  ['gaps', '<span style="padding-right: 9px">10</span>000', '10 000'],
  ['breaks as typed', '<div style="white-space: pre-wrap">10\n000</div>', '<div>10<br>000</div>'],
  ['powers', '10<span style="vertical-align: super">2</span>', '10<sup>2</sup>'],
  ['numbers of lists', '<ol type="a"><li value="3">в</li></ol>', '<ol type="a"><li value="3">в</li></ol>'],
  [
    'numbers from styles',
    '<ul style="list-style-type: lower-alpha"><li>а</li></ul>',
    '<ol type="a"><li>а</li></ol>',
  ],
  ['the direction', '<p dir="rtl">000 10</p>', '<p dir="auto">000 10</p>'],
  ['the direction of signs', '<p>\u202E000 10\u202C</p>', '<p>000 10</p>'],
  ['pictures from the web', '<img src="https://b.ru/a" alt="Не"> согласен', '[Не] согласен'],
])('keeps the meaning that a text has by its %s', (_, html, kept) => {
  expect(unhidden(html)).toBe(kept);
});

it('keeps the looks of a letter from an office', () => {
  const html =
    '<p style="margin: 0px; text-align: center"><span style="font-size: 11pt; font-family: Calibri, sans-serif; color: rgb(192, 0, 0)">Счёт</span></p>' +
    '<table style="border-collapse: collapse; width: 600px" border="1"><tbody><tr><td style="border-left: 1px solid rgb(0, 0, 0); padding: 4px; background-color: rgb(255, 255, 0); width: 20%"><b>Итого</b></td></tr></tbody></table>';
  /** Browsers and the test's document write the same styles differently. */
  const looksOf = (given: string) => {
    // Both strings pass through the same parser, so shorthands such as `margin: 0px` can be
    // compared by single properties such as `margin-top`.
    const page = new DOMParser().parseFromString(given, 'text/html');
    // Elements come in document order, so one that is added or lost also fails the test. Place 0
    // is the tag name and stays as it is; the others are property names that are replaced by their
    // values.
    return Array.from(page.body.querySelectorAll<HTMLElement>('*'), ({ localName, style }) =>
      [
        localName,
        ...['margin-top', 'text-align', 'font-size', 'font-family', 'color', 'border-collapse', 'width'],
        ...['border-left', 'padding-left', 'background-color'],
      ].map((name, place) => (place ? style.getPropertyValue(name) : name)),
    );
  };
  expect(looksOf(unhidden(html))).toEqual(looksOf(html));
});
