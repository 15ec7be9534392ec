/*
 * Builds only the first bytes of pictures in five formats, enough to read their size, and checks
 * that those with too many pixels are refused. A second table checks which kinds of address are
 * accepted.
 */
import { expect, it } from 'vitest';
import { isHarmlessPicture, isTooLargeToShow } from './pictures';

const side = 16_000;
const le = (value: number) => [value & 255, value >> 8];
const be = (value: number) => [value >> 8, value & 255];
const text = (chars: string) => [...Buffer.from(chars, 'latin1')];

// The JPEG has bytes like a frame header inside its first segment. Its length of 6 leads from
// offset 2 past them to the frame at 10.
it.each([
  ['PNG', [...text('\x89PNG\r\n\x1a\n\0\0\0\rIHDR'), 0, 0, ...be(side), 0, 0, ...be(side)]],
  ['GIF', [...text('GIF89a'), ...le(side), ...le(side)]],
  ['BMP', [...text('BM'), ...Array<number>(16).fill(0), ...le(side), 0, 0, ...le(side), 0, 0]],
  [
    'JPEG with a preview of its own',
    [...[0xff, 0xd8, 0xff, 0xe1, 0, 6, 0xff, 0xc0, 1, 1, 0xff, 0xc2, 0, 11, 8], ...be(side), ...be(side)],
  ],
  ['WebP', [...text('RIFF----WEBPVP8X----'), 0, 0, 0, 0, ...le(side - 1), 0, ...le(side - 1), 0]],
])('leaves out a %s of 256 million pixels', (_, header) => {
  const picture = new Uint8Array([...header, ...Array<number>(9).fill(0)]);
  // Checked by itself, because a malformed address would also make the next result false.
  expect(isTooLargeToShow(picture)).toBe(true);
  expect(isHarmlessPicture(`data:image/x;base64,${Buffer.from(picture).toString('base64')}`)).toBe(false);
});

// "%0A" becomes a line break, which atob skips.
it.each([
  ['data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJ%0A', true],
  ['data:image/svg+xml;base64,PHN2Zy8+', false],
  ['data:image/svg+xml,<svg/>', false],
  ['https://b.ru/a.png', false],
])('shows of %s: %s', (address, isShown) => {
  expect(isHarmlessPicture(address)).toBe(isShown);
});
