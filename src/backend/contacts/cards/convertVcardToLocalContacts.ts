import { setImmediate as nextTurn } from 'node:timers/promises';
import { componentsOf, propertiesOf, textOf, type VCard } from '../../../../platform/vcard/VCard';
import type { ContactValue, LocalContact } from '../../../types/contacts';
import { uidOf } from './groupCards';
import { organizationOf } from './organization';
import { certificateFetcher, readCertificates } from './readCertificates';

interface ReadContact {
  readonly contact: LocalContact;
  /** Addresses of certificates that did not answer. */
  readonly unread: readonly string[];
}

/** How many cards are read before others get their turn. */
const AT_ONCE = 100;

/** The contacts of cards, in their order. Groups are cards too: the caller takes them out first. */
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
    // The failure of this contact is met below, where all are waited for.
    contact.catch(() => {});
    contacts.push(contact);
  }
  return Promise.all(contacts);
}

export const convertVcardToLocalContacts = async (cards: readonly VCard[]): Promise<LocalContact[]> =>
  (await readContacts(cards)).map(({ contact }) => contact);

type Name = 'surname' | 'name' | 'middleName';

/** Of a contact, what no card tells; its certificates are read apart. */
type Untold =
  'id' | 'type' | 'adressBookId' | 'number' | 'cityNumber' | 'extension' | 'x509' | 'certificates';

type Told = Pick<LocalContact, Name> & {
  readonly [Field in Exclude<keyof LocalContact, Name | Untold>]-?: LocalContact[Field] | undefined;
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
  const contact: Told = {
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

/** Version 4.0 can write a number as an address: "tel:+7-495-123-45-67". */
export const phoneNumber = (text: string): string => text.replace(/^tel:/i, '');

/** Midnight of that day; nothing for a date that is not whole or does not exist. */
function birthdayOf(card: VCard): Date | undefined {
  const [birthday] = propertiesOf(card, 'BDAY');
  const [year, month, day] = (/^\s*(\d{4})-?(\d\d)-?(\d\d)/.exec(birthday?.value ?? '') ?? [])
    .slice(1)
    .map(Number);
  // Some phones know a birthday without its year, and write one that they name so.
  if (!year || !month || birthday!.parameters['X-APPLE-OMIT-YEAR']?.includes(String(year))) return undefined;
  const date = new Date(year, month - 1, day);
  return date.getMonth() === month - 1 ? date : undefined;
}
