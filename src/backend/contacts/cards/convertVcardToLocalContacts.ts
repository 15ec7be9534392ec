import { setImmediate as nextTurn } from 'node:timers/promises';
import { componentsOf, propertiesOf, textOf, type VCard } from '../../../../platform/vcard/VCard';
import type { ContactValue, LocalContact } from '../../../types/contacts';
import { uidOf } from './groupCards';
import { organizationOf } from './organization';
import { certificateFetcher, readCertificates } from './readCertificates';

interface ReadContact {
  readonly contact: LocalContact;
  /** URLs of certificates that could not be downloaded. */
  readonly unread: readonly string[];
}

/** Number of cards that are read before other tasks of the process can run. */
const AT_ONCE = 100;

/** Converts cards to contacts, in the same order. The caller removes group cards first. */
export async function readContacts(cards: readonly VCard[]): Promise<ReadContact[]> {
  const fetchCertificate = certificateFetcher();
  const read = async (card: VCard): Promise<ReadContact> => {
    const { certificates, unread } = await readCertificates(card, fetchCertificate);
    return { contact: { ...contactOf(card), ...(certificates.length > 0 && { certificates }) }, unread };
  };
  const contacts: Promise<ReadContact>[] = [];
  for (const [index, card] of cards.entries()) {
    if (index % AT_ONCE === AT_ONCE - 1) await nextTurn();
    const contact = read(card);
    // Avoids an unhandled rejection. `Promise.all` below reports the error.
    contact.catch(() => {});
    contacts.push(contact);
  }
  return Promise.all(contacts);
}

export const convertVcardToLocalContacts = async (cards: readonly VCard[]): Promise<LocalContact[]> =>
  (await readContacts(cards)).map(({ contact }) => contact);

type Name = 'surname' | 'name' | 'middleName';

/** Fields that cards do not have, and certificates, which are read separately. */
type NotInCard =
  'id' | 'type' | 'adressBookId' | 'number' | 'cityNumber' | 'extension' | 'x509' | 'certificates';

type FromCard = Pick<LocalContact, Name> & {
  readonly [Field in Exclude<keyof LocalContact, Name | NotInCard>]-?: LocalContact[Field] | undefined;
};

function contactOf(card: VCard): LocalContact {
  const textsOf = (name: string): string[] =>
    propertiesOf(card, name)
      .map((one) => textOf(one).trim())
      .filter(Boolean);
  const valuesOf = (texts: readonly string[]): ContactValue[] => texts.map((value) => ({ value }));
  const first = (name: string): string | undefined => textsOf(name)[0];

  const emails = textsOf('EMAIL');
  const [address] = propertiesOf(card, 'ADR').map(componentsOf);
  const contact: FromCard = {
    UID: uidOf(card),
    ...namesOf(card, first('FN') ?? emails[0]?.replace(/@.*/s, '')),
    email: emails[0],
    emailArr: valuesOf(emails),
    mobileNumber: valuesOf(textsOf('TEL').map(phoneNumber)),
    ...organizationOf(card),
    title: first('TITLE') ?? first('ROLE'),
    address: address?.[2],
    city: address?.[3],
    region: address?.[4],
    postIndex: address?.[5],
    birthday: birthdayOf(card),
    note: first('NOTE'),
    photo: first('PHOTO'),
    isInTheBasket: false,
  };
  return Object.fromEntries(Object.entries(contact).filter(([, value]) => value !== undefined));
}

function namesOf(card: VCard, otherName: string | undefined): Pick<LocalContact, Name> {
  const [parts = []] = propertiesOf(card, 'N').map(componentsOf);
  const [surname, name, middleName] = parts.map((part) => part.trim());
  return surname || name || middleName ? { surname, name, middleName } : { name: otherName };
}

/** vCard 4.0 allows a phone number as a URI: "tel:+7-495-123-45-67". */
export const phoneNumber = (text: string): string => text.replace(/^tel:/i, '');

/** Returns midnight of the birthday in local time, or undefined if the date is incomplete or does not exist. */
function birthdayOf(card: VCard): Date | undefined {
  const [birthday] = propertiesOf(card, 'BDAY');
  const [year, month, day] = (/^\s*(\d{4})-?(\d\d)-?(\d\d)/.exec(birthday?.value ?? '') ?? [])
    .slice(1)
    .map(Number);
  // Some phones write a placeholder year for a birthday without a year, and name it in this parameter.
  if (!year || !month || birthday!.parameters['X-APPLE-OMIT-YEAR']?.includes(String(year))) return undefined;
  const date = new Date(year, month - 1, day);
  return date.getMonth() === month - 1 ? date : undefined;
}
