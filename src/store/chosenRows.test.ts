import { expect, it } from 'vitest';
import { chosenRows } from './chosenRows';

it.each([
  ['ticked rows in the order of the list', ['c', 'a'], 'b', 'a c'],
  ['the selected row while none is ticked', [], 'b', 'b'],
  ['the selected row while only rows out of sight are ticked', ['x'], 'b', 'b'],
  ['nothing when the selected row is out of sight, too', ['x'], 'y', ''],
  ['nothing when there is no choice', undefined, undefined, ''],
])('buttons act on %s', (_, ticked, selected, chosen) => {
  const rows = [{ id: 'a' }, { id: 'b' }, { id: 'c' }, { id: undefined }];
  expect(
    chosenRows(rows, ticked, selected)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(chosen);
});
