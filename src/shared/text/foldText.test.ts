/*
 * Checks `textFinder` against one file name: "10 000" is a single word, so "17 000" fails although
 * 17 and 000 both occur.
 */
import { expect, it } from 'vitest';
import { textFinder } from './foldText';

it.each([
  ['договор 17', true],
  ['АРЕНДЫ   договор', true],
  ['договор 18', false],
  ['договор орлов', false],
  ['договор 10 000', true],
  ['17 000', false],
  [' ', true],
])('finds one text by all words of "%s", wherever they stand in it: %s', (wanted, isFound) => {
  expect(textFinder(wanted)('Орлов', undefined, 'Договор аренды № 17 на 10 000.pdf')).toBe(isFound);
});
