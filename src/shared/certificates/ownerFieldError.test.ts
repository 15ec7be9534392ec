/*
 * Runs `ownerFieldError` on fields of the built-in request templates, so OIDs, lengths and
 * required flags come from the real definitions. The table maps typed values to the expected
 * message, where undefined means valid.
 */
import { expect, it } from 'vitest';
import { BUILTIN_REQUEST_TEMPLATES } from '../../constants/requestTemplates';
import { ownerFieldError } from './ownerFieldError';

/**
 * Taken by position, so reordering the templates changes what is tested.
 */
const [, , , organisation, all] = BUILTIN_REQUEST_TEMPLATES.TEMPLATES;

const DIGITS = 'Доступны только цифры';
const COUNT = 'Проверьте количество цифр';
const WRONG = 'Не правильно введены данные';

// Digits are checked before their count, so a grouped SNILS is reported for its dashes, not its
// length. The weighted sum of 11223344595 is 95, equal to its last two digits.
it.each([
  [
    'SNILS',
    { '11223344595': undefined, '11223344596': WRONG, '112-233-445 95': DIGITS, '1122334459': COUNT },
  ],
  // Weighted sums of 1, of 101, and of 201. The remainder of the last one is 100, which becomes "00".
  ['SNILS', { '00000000101': undefined, '03333331000': undefined, '19753072100': undefined }],
  ['OGRN', { '1267800004174': undefined, '1267800004175': WRONG, '126780000417': COUNT, '': undefined }],
  ['OGRN', { '0000000000100': undefined, '0000000000101': WRONG }],
  ['OGRNIP', { '312780000004171': undefined, '312780000004170': WRONG }],
  [
    'INN',
    { '780000041705': undefined, '780000041715': WRONG, '780000041704': WRONG, '7800000429': undefined },
  ],
  ['INN', { '007800000429': undefined, '007800000420': WRONG, '78000004290': COUNT }],
  [
    'E',
    { 'a@b.c': undefined, 'a@b': 'Неверный формат', 'a b@c.d': 'Неверный формат', '@b.c': 'Неверный формат' },
  ],
  ['C', { RU: undefined, RUS: 'Не больше 2 знаков' }],
  ['CN', { '': 'Заполните поле', ' ': 'Заполните поле', 'ООО «Ромашка»': undefined }],
])('checks the field %s of a request', (name, cases) => {
  const field = all!.RDN.find(({ Name }) => Name === name)!;
  // The value doubles as the assertion message, to show which case failed.
  for (const [value, error] of Object.entries(cases))
    expect(ownerFieldError(field, value), value).toBe(error);
});

// The table accepts an empty OGRN, so only this template's own flag can cause the error.
it('wants what a template requires', () => {
  const field = organisation!.RDN.find(({ Name }) => Name === 'OGRN')!;
  expect(ownerFieldError(field, '')).toBe('Заполните поле');
});
