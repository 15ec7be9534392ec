import { readVCards } from '../../../../platform/vcard/readVCards';
import type { VCard } from '../../../../platform/vcard/VCard';
import { CARDDAV_FILE_LISTING_MARKER } from '../../../constants/build';
import { SECTION } from '../../../constants/sections';
import { addCertificates } from '../../../shared/certificates/certificateLists';
import { phoneDigits } from '../../../shared/contacts/phoneDigits';
import type { CardDavAccount, CardDavSyncResult, ContactValue, LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import { report } from '../../report';
import { dataBase } from '../../singletons';
import { readContacts } from '../cards/convertVcardToLocalContacts';
import { isGroupCard } from '../cards/groupCards';
import { LdapContactToAddCardDavContactInfo } from '../cards/LdapContactToAddCardDavContactInfo';
import { organizationOf } from '../cards/organization';
import { certificateAddresses, fetchedCertificates } from '../cards/readCertificates';
import { CardDavBook, type ServerCard } from './CardDavBook';
import { compareCards } from './compareCards';

const CARDS_AT_ONCE = 100;

/**
 * Logs in and opens the address book that the account uses. Stores its URL, and updates the URLs of contacts that were stored by
 * earlier versions.
 */
export async function openAccount(account: CardDavAccount): Promise<CardDavBook> {
  const known = dataBase.getCardDavAddressBook(account.id).map(({ url }) => url);
  const marker = CARDDAV_FILE_LISTING_MARKER;
  const isFileListing = marker !== '' && !!account.serverUrl?.includes(marker);
  const book = await CardDavBook.open(account, known, isFileListing);
  dataBase.saveCardDavAddressBook({ cdAccountId: account.id, url: book.url });
  dataBase.migrateCardDavContacts(account.id, book.url, book.whole);
  return book;
}

/**
 * Downloads the changes of an account from its server. Contacts that the server no longer has are deleted last, and only after a
 * complete list, so that an interrupted download loses none.
 */
export async function synchronizeFromCardDav(
  account: CardDavAccount,
  open: typeof openAccount = openAccount,
): Promise<CardDavSyncResult> {
  try {
    const result = await download(account, open);
    if (isStillThere(account)) dataBase.setCardDavSyncFailFlag(account.id, false);
    return result;
  } catch (error) {
    // Ignore the error if the user has deleted the account or changed its server or user name during the download.
    if (!isStillThere(account)) return { status: true, changedAddressBooks: [] };
    dataBase.setCardDavSyncFailFlag(account.id, true);
    throw error;
  }
}

async function download(account: CardDavAccount, open: typeof openAccount): Promise<CardDavSyncResult> {
  const book = await open(account);
  // Read this before the server's list: a contact that is saved in between would look deleted on the server.
  const stored = dataBase.getCardDavETags(account.id);
  const { toRead, gone } = compareCards(await book.list(), stored);
  const urls = toRead.filter(({ url, eTag }) => !eTag || passedOver.get(url) !== eTag).map(({ url }) => url);
  let isChanged = gone.size > 0;
  for (let start = 0; start < urls.length; start += CARDS_AT_ONCE) {
    const cards = await book.read(urls.slice(start, start + CARDS_AT_ONCE));
    if (await storeCards(cards, account, gone)) isChanged = true;
  }
  dataBase.transaction(() => {
    // Read the URLs again. If the user has saved a contact during the download, it may have a new URL and must not be deleted.
    for (const { id, url } of dataBase.getCardDavETags(account.id))
      if (gone.has(url)) dataBase.deletCardDavContactsById(id);
  });
  return { status: true, changedAddressBooks: isChanged ? [account.id] : [] };
}

/**
 * Stores cards from the server. Returns whether any was new or changed. `gone` contains the stored URLs that the server no longer
 * has. If such a card is now at another URL, its contact is found by UID and keeps the fields that vCards do not have.
 */
export async function storeCards(
  cards: readonly ServerCard[],
  account: CardDavAccount,
  gone: ReadonlySet<string> = new Set(),
): Promise<boolean> {
  const people = cards.flatMap((info) => {
    const card = personOf(info, account);
    return card ? [{ info: { ...info, cdAccountId: account.id }, card }] : [];
  });
  const contacts = await readContacts(people.map(({ card }) => card));
  return dataBase.transaction(() => {
    if (!isStillThere(account)) return false;
    const marks = dataBase.getCardDavETags(account.id);
    const stored = new Map(marks.map(({ url, id }) => [url, id]));
    const moved = new Map<string, number>();
    // Maps the UIDs of contacts whose card may have moved to another URL to their row ids. 0 means that the card is still at its
    // URL, or that several contacts have this UID, so that the moved one is unknown.
    for (const { url, UID, id } of marks) if (UID) moved.set(UID, gone.has(url) && !moved.has(UID) ? id : 0);
    people.forEach(({ info: { url } }, index) => {
      const UID = contacts[index]!.contact.UID ?? '';
      const id = moved.get(UID);
      if (!id || stored.has(url)) return;
      moved.delete(UID);
      dataBase.setCardDavContactUrl(id, url);
      stored.set(url, id);
    });
    const rows = people.map(({ info }, index) => {
      const { unread } = contacts[index]!;
      const id = stored.get(info.url);
      const contact = withLandline(withUnit(contacts[index]!.contact, id), id);
      if (unread.length === 0)
        return dataBase.saveCardDavContacInfo(LdapContactToAddCardDavContactInfo(info, contact));
      const before = certificatesBefore(stored.get(info.url), unread);
      const certificates = addCertificates(contact.certificates ?? [], before);
      const known = LdapContactToAddCardDavContactInfo(info, { ...contact, certificates });
      return dataBase.saveCardDavContacInfo({ ...known, isUnfinished: true });
    });
    return rows.some((id) => id > 0);
  });
}

/** False if the user has deleted the account or changed its server or user name during the download. */
const isStillThere = ({ id, serverUrl, username }: CardDavAccount): boolean =>
  dataBase
    .getCardDavAccounts()
    .some((now) => now.id === id && now.serverUrl === serverUrl && now.username === username);

/**
 * Clears the department (`organizationUnit`) if it was removed from the card on the server. If the stored card has none either,
 * the department is kept, because earlier versions stored it only on this device.
 */
function withUnit(contact: LocalContact, id: number | undefined): LocalContact {
  if (contact.organizationUnit || !id) return contact;
  const { vCard } = dataBase.getCardDavContact(id);
  const [before = []] = vCard ? readVCards(vCard) : [];
  return organizationOf(before).organizationUnit ? { ...contact, organizationUnit: '' } : contact;
}

/**
 * Cards from a server do not tell which phone number is the landline, so it is the number that was stored as the landline before.
 * If the card no longer has this number, landline and extension are cleared.
 */
function withLandline(contact: LocalContact, id: number | undefined): LocalContact {
  const { cityNumber } = (id && dataBase.getCardDavContactAsLdapContact(id)) || {};
  const digits = phoneDigits(cityNumber ?? '');
  if (digits.length < 3) return contact;
  const isLandline = ({ value }: ContactValue): boolean => phoneDigits(value) === digits;
  const phones = contact.mobileNumber ?? [];
  return phones.some(isLandline)
    ? { ...contact, mobileNumber: phones.filter((one) => !isLandline(one)), cityNumber }
    : { ...contact, cityNumber: '', extension: '' };
}

/**
 * If a link in the contact's card could not be read now (`unread`), returns the stored certificates that were downloaded from its
 * links before. The contact keeps them until the download succeeds.
 */
function certificatesBefore(id: number | undefined, unread: readonly string[]): readonly PkiItem[] {
  if (!id) return [];
  const [card = []] = readVCards(dataBase.getCardDavContact(id).vCard ?? '');
  if (!certificateAddresses(card).some((address) => unread.includes(address))) return [];
  return fetchedCertificates(card, dataBase.getCardDavContactAsLdapContact(id)?.certificates);
}

/**
 * ETags of group cards and unreadable cards, by URL. They are skipped until they change, instead of being reported at each sync.
 */
const passedOver = new Map<string, string>();

function personOf({ url, eTag, vCard }: ServerCard, { name }: CardDavAccount): VCard | undefined {
  try {
    const [card] = readVCards(vCard);
    if (!isGroupCard(card!)) return card;
  } catch (error) {
    const title = `Не удалось прочитать контакт из аккаунта ${name}`;
    report(error, { title, service: SECTION.contacts, operation: 'Синхронизация контатков' });
  }
  passedOver.set(url, eTag);
  return undefined;
}
