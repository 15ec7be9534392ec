// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { attachmentsFor } from './inlineImages';
import { cidsIn, picturesWithLetter, withCarriedPictures, withOwnPictures } from './letterPictures';

/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses has to be hoisted too; each
 * test can then replace `pictures`.
 */
const stored = vi.hoisted(() => ({ pictures: [] as object[] }));
vi.mock('../../requests/requestMain', () => ({ requestMain: async () => ({ data: stored.pictures }) }));

it('sends each picture once, and those of two quoted letters under names of their own', async () => {
  const aPicture = (contentId: string, content: string) => ({ name: 'a.png', content, contentId });
  // The table returns the same picture twice and the files hold it once more; all three share one
  // `contentId`, the key under which only one entry remains.
  stored.pictures = [aPicture('own', 'OWN'), aPicture('own', 'OWN')];
  const files = [
    { name: 'счёт.pdf', path: '/счёт.pdf', size: 5 },
    aPicture('own', 'OWN'),
    aPicture('logo?letter=1', 'FIRST'),
    aPicture('logo?letter=2', 'SECOND'),
    aPicture('deleted', 'NOT SHOWN'),
  ];
  const quoted = '<img src="cid:logo?letter=1"><img src="cid:logo?letter=2">';
  const sent = await attachmentsFor(files, { content: '<img src="cid:own">', quoted });
  // `toEqual` ignores properties that are undefined, such as `content` and `mtime` of the PDF.
  // Files without a `contentId` come first, and "deleted" drops out because neither text shows it.
  expect(sent).toEqual([
    { name: 'счёт.pdf', path: '/счёт.pdf', attached: { path: '/счёт.pdf', size: 5 } },
    aPicture('own', 'OWN'),
    aPicture('1.logo', 'FIRST'),
    aPicture('2.logo', 'SECOND'),
  ]);
  // The quoted HTML must point to the same names under which the pictures are sent, or they would
  // not be found.
  expect(withCarriedPictures(quoted)).toBe('<img src="cid:1.logo"><img src="cid:2.logo">');
});

it('names the letter of every picture, however its address is written', () => {
  const text = '<p>&lt;img src="cid:text"&gt;</p>';
  // Pairs of HTML and the expected start of its cid. A "?" already in the address becomes "%3F",
  // so "qr?letter=5" in letter 7 gives "qr%3Fletter=5?letter=7".
  const disguised = [
    ['<img src="&#99;id:qr">', 'qr'],
    ["<IMAGE alt='a > b' src = 'CID:qr?letter=5'>", 'qr%3Fletter=5'],
    ['<img src="cid:qr?letter=5#">', 'qr%3Fletter=5%23'],
  ];
  for (const [html, cid] of disguised) {
    const marked = picturesWithLetter(`<html><body>${html}${text}</body></html>`, 7);
    expect(cidsIn(marked)).toEqual([`${cid}?letter=7`]);
    // Escaped markup is text that the reader sees, so it must stay as it is.
    expect(marked).toContain(text);
  }
  expect(withOwnPictures('<img src="&#99;id:qr?letter=5">')).toBe('<img src="cid:qr">');
});
