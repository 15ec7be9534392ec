/*
 * Checks the contact form without rendering it: validation, conversion to and from a stored
 * contact, merging with a newer contact, and the phone mask. Most cases start from `formOf`,
 * change some values and pass the starting form as `begun`, because validation and storing depend
 * on what differs from it. The mask is tested by replaying key presses, each of which continues
 * from the text and caret that the previous one returned.
 */
import { expect, it } from 'vitest';
import { EMPTY_PHONE } from '../../../constants/addressBooks';
import {
  changesOf,
  type ContactForm,
  contactOf,
  remainingErrors,
  formErrors,
  formOf,
  mergeForms,
  nameErrors,
  trimmed,
} from './contactForm';
import { formatPhone, typeInMask } from './maskPhone';

/**
 * Serves as the opened form in the validation tests, so that a value put in counts as changed and
 * is really checked.
 */
const empty = formOf({});

// The name has 65 characters, one above its limit. Both numbers fail for lack of digits: after
// "+7" ten are needed, and they have five and six.
it.each<[string, Partial<ContactForm>, object]>([
  ['a name that is too long', { surname: 'а'.repeat(65) }, { surname: 'Максимальная длина – 64 символа' }],
  [
    'half a number',
    { mobileNumber: ['+7 (912) 34_-__-__', '+7 912 345'] },
    { 'mobileNumber.0': 'Недопустимый номер', 'mobileNumber.1': 'Недопустимый номер' },
  ],
  ['letters for digits', { extension: '12а', postIndex: '1-1' }, { extension: 'Недопустимое значение' }],
  ['no address', { emailArr: ['a@x.ru', 'Анна <a@x.ru>'] }, { 'emailArr.1': 'Недопустимый e-mail' }],
  ['half a date', { birthday: Number.NaN }, { birthday: 'Недопустимая дата' }],
])('refuses %s', (_, changes, errors) => {
  // `toMatchObject` compares only the listed keys, so the row with postIndex "1-1" passes although
  // that field gets an error too.
  expect(formErrors({ ...empty, ...changes }, empty)).toMatchObject(errors);
});

it.each(['+7 (495) 123-45-67 вн. 12', '+7 921 186-11-22', '8 (812) 555-01-48', '+375 29 123-45-67'])(
  'takes the number %s, which came in this form and was corrected',
  (number) => {
    // The number goes into both phone fields, since they share one rule. `toEqual({})` demands
    // that neither reports an error.
    expect(formErrors({ ...empty, cityNumber: number, mobileNumber: [number] }, empty)).toEqual({});
  },
);

it.each(['info+sales@stroy.company', "o'neill@x.ru", 'info@почта.рф'])('takes the address %s', (email) => {
  expect(formErrors({ ...empty, emailArr: [email] }, empty)).toEqual({});
});

it('never refuses what came from elsewhere and was not touched', () => {
  const form = formOf({
    emailArr: [{ value: 'анна+1@пример.рф' }],
    mobileNumber: [{ value: '+375 29 123-45-67' }],
    organization: 'а'.repeat(200),
  });
  // The form is its own `begun`, so nothing counts as changed. An organization of 200 characters
  // passes although the limit is 128.
  expect(formErrors(form, form)).toEqual({});
  expect(contactOf(form)).toMatchObject({
    email: 'анна+1@пример.рф',
    mobileNumber: [{ value: '+375 29 123-45-67' }],
    // Emptied fields are included in the stored record.
    title: '',
    birthday: null,
  });
});

it('stores of a known contact only what was changed: the rest may be newer than the form', () => {
  const begun = formOf({ name: 'Иван ', emailArr: [{ value: 'old@x.ru' }], birthday: new Date(1990, 0, 1) });
  // The space after the name is no change, because `changesOf` trims `begun` before it compares.
  expect(changesOf(trimmed(begun), begun)).toEqual({});
  const form = { ...trimmed(begun), title: 'Сварщик', birthday: undefined };
  // A cleared birthday is stored as null; if it were left out, the old date would remain.
  expect(changesOf(form, begun)).toEqual({ title: 'Сварщик', birthday: null });
  // The title is back at its initial value and drops out. `email` is included although the first
  // address is the same, because it follows the list.
  expect(changesOf({ ...form, title: '', emailArr: ['old@x.ru', 'b@x.ru'] }, begun)).toEqual({
    birthday: null,
    email: 'old@x.ru',
    emailArr: [{ value: 'old@x.ru' }, { value: 'b@x.ru' }],
  });
});

it('joins what is typed with what somebody has changed elsewhere, and tells where both differ', () => {
  const lists = (emails: readonly string[], numbers: readonly string[]) => ({
    emailArr: emails.map((value) => ({ value })),
    mobileNumber: numbers.map((value) => ({ value })),
  });
  const begun = formOf({
    name: 'Анна',
    title: 'Инженер',
    note: 'старая',
    ...lists(['a@x'], ['1', '2', '3']),
  });
  const typed = {
    ...{ ...begun, title: 'Директор', note: 'моя', birthday: new Date(1990, 4, 1).getTime() },
    // The first number is changed, the second removed, and another one added.
    mobileNumber: ['11', '3', '5'],
  };
  // The title was changed to the same text on both sides, so it gets no note. The note text
  // differs on all three sides, so the typed one wins and the other is reported.
  const now = formOf({
    ...{ name: 'Аня', title: 'Директор', note: 'другая' },
    ...lists(['b@x'], ['1', '2', '4']),
  });
  // "11" and "5" are new, so they stay. "3" was removed elsewhere and "1" and "2" are gone from
  // the typed list, so all three drop out. "4" and the empty last entry come from the newer
  // contact.
  const mobileNumber = ['11', '5', '4', EMPTY_PHONE];
  expect(mergeForms(typed, begun, now)).toEqual({
    values: { ...now, title: 'Директор', note: 'моя', birthday: typed.birthday, mobileNumber },
    notes: { note: 'На сервере: другая' },
  });
});

it('asks for one name, whichever', () => {
  // The other two names have empty error texts, but their keys are present, so all three fields
  // count as having an error.
  const errors = { ...nameErrors(empty), extension: 'Недопустимое значение' };
  expect(Object.keys(errors)).toEqual(['surname', 'name', 'middleName', 'extension']);
  expect(remainingErrors(errors, ['middleName'])).toEqual({ extension: 'Недопустимое значение' });
  expect(nameErrors({ ...empty, middleName: 'Ильич' })).toEqual({});
});

it('puts digits into the form of a number as they are typed, and takes them out again', () => {
  // Position 4 is the first blank, just behind "+7 (".
  let typed = { text: EMPTY_PHONE, caret: 4 };
  // Imitates the browser: edits the raw text at the caret, then hands it to the mask with the
  // previous text, as the input does.
  const press = (key: string): void => {
    const [before, after] = [typed.text.slice(0, typed.caret), typed.text.slice(typed.caret)];
    const text = key === 'Backspace' ? before.slice(0, -1) + after : before + key + after;
    typed = typeInMask({ text, caret: text.length - after.length }, typed.text);
  };
  for (const digit of '9123456789') press(digit);
  expect(typed.text).toBe('+7 (912) 345-67-89');
  // Seven of the ten digits go, which leaves 912. When the caret stands behind a dash, Backspace
  // removes only the dash, and `typeInMask` then takes out the digit before it.
  for (let count = 7; count > 0; count--) press('Backspace');
  // The caret has skipped a bracket and a space.
  expect(typed).toEqual({ text: '+7 (912) ___-__-__', caret: 9 });
  press('Backspace');
  expect(typed.text).toBe('+7 (91_) ___-__-__');
});

// A leading 8 in eleven digits gives way to +7, and ten digits without a plus get it added. The
// last number has twelve digits and stays as it is.
it.each([
  ['8 912 345 67 89', '+7 (912) 345-67-89'],
  ['(912) 345-67-89', '+7 (912) 345-67-89'],
  ['+375 29 123-45-67', '+375 29 123-45-67'],
])('reads the pasted number %s', (text, number) => expect(formatPhone(text)).toBe(number));
