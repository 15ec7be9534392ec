import { EMPTY_PHONE } from '../../../constants/addressBooks';
import { hasValidAddress } from '../../../shared/mail/addresses';
import { birthdayOf, isoDay } from '../../../shared/contacts/birthday';
import { longDate } from '../../../shared/text/dates';
import { getObjectKeys } from '../../../shared/objects';
import type { LocalContact } from '../../../types/contacts';
import { isWholePhone } from './maskPhone';

type NonTextField =
  | ListField
  | 'id'
  | 'UID'
  | 'email'
  | 'number'
  | 'birthday'
  | 'photo'
  | 'certificates'
  | 'x509'
  | 'isInTheBasket'
  | 'type'
  | 'adressBookId';

const TEXTS = getObjectKeys({
  surname: true,
  name: true,
  middleName: true,
  organization: true,
  organizationUnit: true,
  title: true,
  cityNumber: true,
  extension: true,
  region: true,
  city: true,
  address: true,
  postIndex: true,
  note: true,
} satisfies Record<Exclude<keyof LocalContact, NonTextField>, true>);
export type TextField = (typeof TEXTS)[number];
export type ListField = 'mobileNumber' | 'emailArr';

export type ContactForm = Readonly<Record<TextField, string>> &
  Readonly<Record<ListField, readonly string[]>> & {
    /** Start of the day in milliseconds; NaN while the typed date is invalid. */
    readonly birthday?: number;
  };

/** Error texts by field. In lists, the key includes the index: "emailArr.1". */
export type FormErrors = Readonly<Record<string, string>>;

const valuesOf = (list: LocalContact['emailArr']): readonly string[] =>
  (list ?? []).flatMap(({ value }) => value || []);

/** Returns the initial values of the form. Lists end with an empty entry, where the user can add another value. */
export function formOf(contact: Partial<LocalContact>): ContactForm {
  const { emailArr, mobileNumber, email, cityNumber, birthday } = contact;
  const texts = Object.fromEntries(TEXTS.map((field) => [field, contact[field] ?? '']));
  const emails = valuesOf(emailArr);
  const day = birthdayOf(birthday)?.getTime();
  return {
    ...(texts as Record<TextField, string>),
    cityNumber: cityNumber || EMPTY_PHONE,
    emailArr: [...(emails.length > 0 || !email ? emails : [email]), ''],
    mobileNumber: [...valuesOf(mobileNumber).filter((number) => number !== EMPTY_PHONE), EMPTY_PHONE],
    ...(day !== undefined && { birthday: day }),
  };
}

export function trimmed(form: ContactForm): ContactForm {
  const texts = Object.fromEntries(TEXTS.map((field) => [field, form[field].trim()]));
  return {
    ...form,
    ...(texts as Record<TextField, string>),
    emailArr: form.emailArr.map((text) => text.trim()),
    mobileNumber: form.mobileNumber.map((text) => text.trim()),
  };
}

/**
 * Converts the form to a record for the database. Empty fields are included, because omitted fields would keep their old
 * values.
 */
export function contactOf(form: ContactForm): Partial<LocalContact> {
  const { birthday, ...texts } = form;
  const emailArr = form.emailArr.filter(Boolean).map((value) => ({ value }));
  const mobileNumber = form.mobileNumber.flatMap((value) =>
    value && value !== EMPTY_PHONE ? [{ value }] : [],
  );
  return {
    ...texts,
    emailArr,
    mobileNumber,
    email: emailArr[0]?.value ?? '',
    number: form.cityNumber || (mobileNumber[0]?.value ?? ''),
    birthday: isoDay(birthday) ?? null,
  };
}

/**
 * Returns only the fields that the user has changed. Other fields may have been changed elsewhere since the form was opened,
 * for instance on a phone, and must not be overwritten.
 */
export function changesOf(form: ContactForm, begun: ContactForm): Partial<LocalContact> {
  const before = contactOf(trimmed(begun));
  const isTouched = (field: keyof LocalContact, value: unknown): boolean =>
    JSON.stringify(value) !== JSON.stringify(before[field]);
  const now = contactOf(form);
  return Object.fromEntries(
    Object.entries(now).filter(([field, value]) =>
      // `email` repeats the first address of `emailArr`, so it is stored whenever the list changes.
      field === 'email' ? isTouched('emailArr', now.emailArr) : isTouched(field as keyof LocalContact, value),
    ),
  );
}

const isList = (field: keyof ContactForm): field is ListField =>
  field === 'mobileNumber' || field === 'emailArr';

const textOf = (value: ContactForm[keyof ContactForm]): string => {
  if (typeof value === 'number' || value === undefined) return longDate(value);
  const texts = typeof value === 'string' ? [value] : value;
  return texts.filter((text) => text && text !== EMPTY_PHONE).join(', ');
};

/**
 * Merges a list: takes the typed entries, adds those that others have added since `begun`, and drops those that others have
 * removed.
 */
function joinLists(typed: readonly string[], begun: readonly string[], now: readonly string[]): string[] {
  // Leave out the empty last entry of the form.
  const known = begun.slice(0, -1);
  return [
    ...typed.filter((text) => now.includes(text) || !known.includes(text)),
    ...now.filter((text) => !typed.includes(text) && !known.includes(text)),
  ];
}

/**
 * Merges what the user has `typed` into a contact that was changed elsewhere since the form was opened (`begun`). If both
 * changed a text, the typed one wins, and `notes` shows the other. Lists keep both changes.
 */
export function mergeForms(
  typed: ContactForm,
  begun: ContactForm,
  now: ContactForm,
): { readonly values: ContactForm; readonly notes: FormErrors } {
  const fields = Object.keys({ ...begun, ...typed, ...now }) as (keyof ContactForm)[];
  const differ = (a: ContactForm, b: ContactForm, field: keyof ContactForm): boolean =>
    textOf(a[field]) !== textOf(b[field]);
  const own = fields.filter((field) => differ(typed, begun, field));
  const both = own.filter(
    (field) => !isList(field) && differ(now, begun, field) && differ(now, typed, field),
  );
  const joined = (field: keyof ContactForm) =>
    isList(field) ? joinLists(typed[field], begun[field], now[field]) : typed[field];
  return {
    values: { ...now, ...Object.fromEntries(own.map((field) => [field, joined(field)])) },
    notes: Object.fromEntries(both.map((field) => [field, `На сервере: ${textOf(now[field]) || 'пусто'}`])),
  };
}

const longest = (most: number): readonly [number, string] => [
  most,
  `Максимальная длина – ${most} ${[64, 1024].includes(most) ? 'символа' : 'символов'}`,
];

const LONGEST: Readonly<Partial<Record<TextField | ListField, readonly [number, string]>>> = {
  surname: longest(64),
  name: longest(64),
  middleName: longest(64),
  organization: longest(128),
  organizationUnit: longest(128),
  title: longest(128),
  emailArr: longest(256),
  region: longest(256),
  city: longest(256),
  address: longest(256),
  postIndex: longest(40),
  note: longest(1024),
};

/** Accepts any address that letters can be sent to, but no display name. */
const isEmail = (text: string): boolean => !text.includes('<') && hasValidAddress(text);

function errorOf(field: TextField | ListField, text: string): string | undefined {
  const [most, tooLong] = LONGEST[field] ?? [];
  if (most && text.length > most) return tooLong;
  switch (field) {
    case 'cityNumber':
    case 'mobileNumber':
      return text === '' || text === EMPTY_PHONE || isWholePhone(text) ? undefined : 'Недопустимый номер';
    case 'extension':
    case 'postIndex':
      return /\D/.test(text) ? 'Недопустимое значение' : undefined;
    case 'emailArr':
      return text === '' || isEmail(text) ? undefined : 'Недопустимый e-mail';
    default:
      return undefined;
  }
}

/**
 * Returns the errors of the form. Values that the user has not changed since the form was opened (`begun`) are always accepted,
 * even if they are invalid.
 */
export function formErrors(form: ContactForm, begun: ContactForm): FormErrors {
  const errors: Record<string, string> = {};
  const check = (key: string, field: TextField | ListField, text: string, known: readonly string[]): void => {
    const error = known.includes(text) ? undefined : errorOf(field, text);
    if (error) errors[key] = error;
  };
  for (const field of TEXTS) check(field, field, form[field], [begun[field]]);
  for (const field of ['mobileNumber', 'emailArr'] as const)
    form[field].forEach((text, place) => check(`${field}.${place}`, field, text, begun[field]));
  if (Number.isNaN(form.birthday)) errors.birthday = 'Недопустимая дата';
  return errors;
}

const NAMES = ['surname', 'name', 'middleName'] as const;
const isName = (field: string): boolean => (NAMES as readonly string[]).includes(field);

/** Requires at least one name, or else the contact could not be found again. */
export const nameErrors = (form: ContactForm): FormErrors =>
  NAMES.some((field) => form[field].trim())
    ? {}
    : { surname: 'Заполните поле Имя, Отчество или Фамилия ', name: '', middleName: '' };

/** Returns the errors that are still valid after fields were changed. One name is enough to clear the errors of all three. */
export const remainingErrors = (errors: FormErrors, changed: readonly string[]): FormErrors =>
  Object.fromEntries(
    Object.entries(errors).filter(([key]) => {
      const field = key.replace(/\..*/, '');
      return !changed.includes(field) && !(isName(field) && changed.some(isName));
    }),
  );
