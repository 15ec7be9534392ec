import { EMPTY_PHONE } from '../../constants/addressBooks';
import { getAddress } from '../../shared/mail/addresses';
import { addCertificates } from '../../shared/certificates/certificateLists';
import { foldText } from '../../shared/text/foldText';
import { longDate } from '../../shared/text/dates';
import { birthdayOf } from '../../shared/contacts/birthday';
import { phoneDigits } from '../../shared/contacts/phoneDigits';
import type { ContactValue, LocalContact } from '../../types/contacts';
import { landlineOf } from './cards/landline';

type Field = keyof LocalContact;

/** Merged only as a whole, because parts of two addresses would make one that does not exist. */
const PLACE = ['address', 'city', 'region', 'postIndex'] as const satisfies Field[];
const NAMES: readonly Field[] = ['surname', 'name', 'middleName'];
const JOB = ['organization', 'organizationUnit', 'title'] as const satisfies Field[];
/** Fields that `missingDetails` does not copy into the note as text. It adds the birthday separately. */
const OWN: readonly Field[] = [
  'id',
  'UID',
  'email',
  'number',
  'birthday',
  'photo',
  'x509',
  'type',
  'adressBookId',
];
/** Fields that `joinContacts` does not simply copy, but merges by rules of their own. */
const APART: readonly Field[] = [...PLACE, ...JOB, 'cityNumber', 'extension', 'note'];

/** Merges two contacts. Where they differ, `kept` wins, and values of `other` that fit into no field are added to the note. */
export function joinContacts(kept: LocalContact, other: LocalContact): LocalContact {
  const missing = Object.entries(other).filter(
    ([key, value]) =>
      isEmpty(kept[key as Field]) &&
      !APART.includes(key as Field) &&
      // Skip the parts of a name that `kept` already contains: it may have the full name in one field.
      !(NAMES.includes(key as Field) && isSaid(String(value ?? ''), kept)),
  );
  const joined = {
    ...kept,
    ...Object.fromEntries(missing),
    ...joinPhones(kept, other),
    ...(isWithin(kept, other, PLACE) && partsOf(other, PLACE)),
    ...joinJobs(kept, other),
    emailArr: joinLists(kept.emailArr, other.emailArr, valueOf),
    certificates: addCertificates(kept.certificates ?? [], other.certificates),
  };
  return { ...joined, note: joinNotes(kept.note, other.note, missingDetails(joined, other)) };
}

const isEmpty = (value: unknown): boolean => !value || value === EMPTY_PHONE;
const textOf = (value: unknown): string => (isEmpty(value) ? '' : foldText(String(value)));
const valueOf = ({ value }: ContactValue): string => value;

const partsOf = (contact: LocalContact, fields: readonly Field[]): LocalContact =>
  Object.fromEntries(fields.map((field) => [field, contact[field]]));

/** Whether each of the fields is empty in `one`, or the same as in `whole`. */
const isWithin = (one: LocalContact, whole: LocalContact, fields: readonly Field[]): boolean =>
  fields.every((field) => isEmpty(one[field]) || textOf(one[field]) === textOf(whole[field]));

/**
 * Adds company, unit and position of `other` where `kept` has none. If any of them contradict each other, this is done only
 * within the same company, or else the result would mix two jobs.
 */
function joinJobs(kept: LocalContact, other: LocalContact): LocalContact {
  const isOneFirm = !isEmpty(kept.organization) && textOf(kept.organization) === textOf(other.organization);
  const areDifferent = JOB.some((field) => !isEmpty(other[field]) && !isWithin(kept, other, [field]));
  if (areDifferent && !isOneFirm) return {};
  return partsOf({ ...other, ...filled(partsOf(kept, JOB)) }, JOB);
}

const filled = (contact: LocalContact): LocalContact =>
  Object.fromEntries(Object.entries(contact).filter(([, value]) => !isEmpty(value)));

const MAX_CACHED = 20_000;

/** Caches the results of `read`. When thousands of contacts are merged, the same texts are compared again and again. */
function memoize(read: (text: string) => string): (text: string) => string {
  const known = new Map<string, string>();
  return (text) => {
    let result = known.get(text);
    if (result !== undefined) return result;
    if (known.size >= MAX_CACHED) known.clear();
    known.set(text, (result = read(text)));
    return result;
  };
}

const digitsOf = memoize((number) => phoneDigits(number) || number);
const foldedLine = memoize(foldText);
const nameInAddress = memoize((address) => foldText(address.replace(/@.*/s, '')));

/** A contact has only one landline, so a second one is added to the mobile numbers. */
function joinPhones(kept: LocalContact, other: LocalContact): LocalContact {
  const [own, others] = [kept, other].map(({ mobileNumber }) =>
    (mobileNumber ?? []).filter(({ value }) => !isEmpty(value)),
  );
  const ownLandline = landlineOf(kept);
  const known = new Set([...own!.map(valueOf), kept.cityNumber ?? '', ownLandline].map(digitsOf));
  const isNew = (number: string): boolean => number !== '' && !known.has(digitsOf(number));
  const further = others!.filter(({ value }) => isNew(value));
  const mobileNumber = joinLists(own, further, ({ value }) => digitsOf(value));
  const { cityNumber, extension } = other;
  const landline = landlineOf(other);
  if (!isNew(landline)) return { mobileNumber };
  if (!ownLandline) return { mobileNumber, cityNumber, extension };
  const isSameNumber = !isEmpty(cityNumber) && digitsOf(cityNumber!) === digitsOf(kept.cityNumber ?? '');
  if (isSameNumber && !kept.extension) return { mobileNumber, extension };
  return { mobileNumber: joinLists(mobileNumber, [{ value: landline }], ({ value }) => digitsOf(value)) };
}

/** Returns the data of `other` that `joined` lacks, as text for the note. */
function missingDetails(joined: LocalContact, other: LocalContact): string {
  const isBorn = birthdayOf(other.birthday)?.getTime() === birthdayOf(joined.birthday)?.getTime();
  const { region, city, address, postIndex } = other;
  const place = {
    region: region ?? '',
    city: city ?? '',
    address: address ?? '',
    postIndex: postIndex ?? '',
  };
  const further = (Object.keys(other) as Field[]).filter(
    (field) => typeof other[field] === 'string' && ![...APART, ...NAMES, ...OWN].includes(field),
  );
  return [
    !isSaid(nameOf(other), joined) && !isFromAddress(nameOf(other), joined) && nameOf(other),
    ...[...JOB, ...further].map((field) => !isWithin(other, joined, [field]) && other[field]),
    !isWithin(other, joined, PLACE) && getAddress(place),
    !isBorn && longDate(birthdayOf(other.birthday)),
  ]
    .filter(Boolean)
    .join('; ');
}

/** Whether a name was only made from an e-mail address, such as "anna" from "anna@x.ru". */
const isFromAddress = (text: string, { emailArr }: LocalContact): boolean => {
  const name = foldText(text);
  return emailArr?.some(({ value }) => nameInAddress(value) === name) ?? false;
};

/** Whether the contact's name contains all words of the text. */
function isSaid(text: string, contact: LocalContact): boolean {
  const said = foldText(nameOf(contact)).split(' ');
  return foldText(text)
    .split(' ')
    .every((word) => word === '' || said.includes(word));
}

const nameOf = ({ surname, name, middleName }: LocalContact): string =>
  [surname, name, middleName].filter(Boolean).join(' ');

function joinNotes(kept: LocalContact['note'], other: LocalContact['note'], unsaid: string): string | null {
  const notes = [kept, other, unsaid && `Из объединённого контакта: ${unsaid}`];
  const linesOf = (text: string): readonly string[] => text.split('\n').map(foldedLine).filter(Boolean);
  const known = new Set<string>();
  const isNew = (note: string): boolean => {
    const lines = linesOf(note).filter((line) => !known.has(line));
    lines.forEach((line) => known.add(line));
    return lines.length > 0;
  };
  const joined = notes.filter((note) => isNew(note ?? '')).join('\n');
  return joined || null;
}

/** Appends the items of `other` whose key is not in `list`, each key once. Duplicates within `list` stay. */
function joinLists<Item>(
  list: readonly Item[] | null | undefined,
  other: readonly Item[] | null | undefined,
  keyOf: (item: Item) => unknown,
): Item[] {
  const known = new Set(list?.map(keyOf));
  return [
    ...(list ?? []),
    ...(other ?? []).filter((item) => !known.has(keyOf(item)) && known.add(keyOf(item))),
  ];
}
