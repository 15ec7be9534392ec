// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { dropSeparators } from './dropSeparators';

// The cursor is at "|".
it.each([
  ['112-233-445\u00a095|', '11223344595|'],
  ['112 -|23344595', '112|23344595'],
  ['1129 9|23344595', '112|23344595'],
  ['112–233–445 95 и ещё|', '11223344595|'],
])('turns %s into %s', (typed, kept) => {
  // In the case "1129 9|23344595" the text after the cursor holds 8 of the 11 permitted digits, so
  // "11299" before it is cut to 3 and the cursor lands after "112".
  const field = document.createElement('input');
  field.value = typed.replace('|', '');
  field.setSelectionRange(typed.indexOf('|'), typed.indexOf('|'));
  dropSeparators(field, 11);
  const cursor = field.selectionStart!;
  expect(`${field.value.slice(0, cursor)}|${field.value.slice(cursor)}`).toBe(kept);
});
