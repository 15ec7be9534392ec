/*
 * Renders stamps to real PDF bytes and reads them back, to check that there is one page of the
 * right size.
 */
import { renderToBuffer } from '@react-pdf/renderer';
import { expect, it } from 'vitest';
import { readPages } from './testing/readPages';
import { StampDocument } from './StampDocument';

it.each([
  ['with room for all', { width: 298, height: 115.9 }],
  ['too small for its lines', { width: 120.3, height: 40.1 }],
])('is one page of the asked size: %s', async (_, size) => {
  const lines = [
    ['Владелец', 'Соколова Елена Викторовна'],
    ['Действителен', 'с 14.01.2026 по 14.01.2027'],
  ] as const;
  const stamp = <StampDocument size={size} lines={lines} placement="default" hasBorder />;
  const [page, ...others] = await readPages(await renderToBuffer(stamp));
  // A second page would appear here if the content did not fit.
  expect(others).toEqual([]);
  expect([page?.width, page?.height]).toEqual([expect.closeTo(size.width), expect.closeTo(size.height)]);
  // The title is written in mixed case, and its style turns it into capitals.
  expect(page?.lines[0]).toMatch(/^ДОКУМЕНТ/);
});
