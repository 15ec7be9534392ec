import { EMPTY_PHONE } from '../../../constants/addressBooks';
import { isRecipient } from '../../../shared/mail/addresses';
import { birthdayOf, isoDay } from '../../../shared/contacts/birthday';
import { longDate } from '../../../shared/text/dates';
import { getObjectKeys } from '../../../shared/objects';
import type { LocalContact } from '../../../types/contacts';
import { isWholePhone } from './maskPhone';

/** What the form keeps in another way, or the user does not type. */
type Apart =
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
} satisfies Record<Exclude<keyof LocalContact, Apart>, true>);
export type TextField = (typeof TEXTS)[number];
export type ListField = 'mobileNumber' | 'emailArr';

export type ContactForm = Readonly<Record<TextField, string>> &
  Readonly<Record<ListField, readonly string[]>> & {
    /** The first millisecond of the day; NaN while what is typed is no day. */
    readonly birthday?: number;
  };

/** What is wrong, by field; in a list by field and place: "emailArr.1". */
export type FormErrors = Readonly<Record<string, string>>;

const valuesOf = (list: LocalContact['emailArr']): readonly string[] =>
  (list ?? []).flatMap(({ value }) => value || []);

/** What the form begins with. Lists end in a field for one more. */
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

/** Without blanks around the texts. */
export function trimmed(form: ContactForm): ContactForm {
  const texts = Object.fromEntries(TEXTS.map((field) => [field, form[field].trim()]));
  return {
    ...form,
    ...(texts as Record<TextField, string>),
    emailArr: form.emailArr.map((text) => text.trim()),
    mobileNumber: form.mobileNumber.map((text) => text.trim()),
  };
}

/** The record that is stored. Emptied fields are named, too: what a record leaves out stays as it was. */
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
 * What the form changes of a stored contact. Fields that nobody has touched may have been changed elsewhere since the form
 * was opened, on a phone for instance: they stay as they are now.
 */
export function changesOf(form: ContactForm, begun: ContactForm): Partial<LocalContact> {
  const before = contactOf(trimmed(begun));
  const isTouched = (field: keyof LocalContact, value: unknown): boolean =>
    JSON.stringify(value) !== JSON.stringify(before[field]);
  const now = contactOf(form);
  return Object.fromEntries(
    Object.entries(now).filter(([field, value]) =>
      // The first address is kept beside the list of all.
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

/** A list as it was typed, with what others have added since `begun`, and without what they have removed. */
function joinLists(typed: readonly string[], begun: readonly string[], now: readonly string[]): string[] {
  // Without the field for one more, which nobody has added or removed.
  const known = begun.slice(0, -1);
  return [
    ...typed.filter((text) => now.includes(text) || !known.includes(text)),
    ...now.filter((text) => !typed.includes(text) && !known.includes(text)),
  ];
}

/**
 * The form of a contact that was changed elsewhere since the form was `begun`: the contact as it is `now`, with what was typed
 * here. Where both have changed a text, `notes` tell what the other one has written; of lists, both changes are kept.
 */
export function joinForms(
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

/** Whatever letters can be sent to, without a name. */
const isEmail = (text: string): boolean => !text.includes('<') && isRecipient(text);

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

/** `begun` is the form as it was opened: whatever came from elsewhere and was not touched is never refused. */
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

/** A contact without any name could not be found again. */
export const nameErrors = (form: ContactForm): FormErrors =>
  NAMES.some((field) => form[field].trim())
    ? {}
    : { surname: 'Заполните поле Имя, Отчество или Фамилия ', name: '', middleName: '' };

/** What is still shown once fields have been changed; one name is enough for all three. */
export const errorsBeside = (errors: FormErrors, changed: readonly string[]): FormErrors =>
  Object.fromEntries(
    Object.entries(errors).filter(([key]) => {
      const field = key.replace(/\..*/, '');
      return !changed.includes(field) && !(isName(field) && changed.some(isName));
    }),
  );
