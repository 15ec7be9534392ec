import { AddressBookType } from '../../../constants/addressBooks';
import { contactRowId } from '../../../shared/contacts/contactIds';
import { readStoredList, readStoredValues } from '../../../shared/contacts/localContacts';
import { getObjectKeys } from '../../../shared/objects';
import { storedJson } from '../../../shared/storedJson';
import type { CardDavContact, ContactValue, LocalContact } from '../../../types/contacts';
import type { PkiItem } from '../../../types/pkiItem';
import type { Row } from '../schema';
import { hasRow, insertRow, updateRow } from '../statements';
import type { Store } from '../Store';

type StoredCard = Omit<Row<'CardDavContact'>, 'etag'> & { readonly eTag: string | null };

/** The column is declared as `etag`, but records have `eTag`. */
const CARDS = 'SELECT *, etag AS eTag FROM CardDavContact';

/** Text fields that CardDAV contacts share with all other contacts. */
const TEXTS = {
  name: true,
  surname: true,
  middleName: true,
  email: true,
  number: true,
  cityNumber: true,
  extension: true,
  organization: true,
  organizationUnit: true,
  title: true,
  x509: true,
  region: true,
  city: true,
  address: true,
  postIndex: true,
  birthday: true,
  note: true,
} satisfies Record<
  Exclude<
    keyof StoredCard & keyof LocalContact,
    'id' | 'UID' | 'emailArr' | 'mobileNumber' | 'certificates' | 'isInTheBasket'
  >,
  true
>;

/** Fields that are stored without conversion. `toRow` converts some others and ignores the rest. */
const FIELDS = getObjectKeys({
  ...TEXTS,
  cdAccountId: true,
  url: true,
  vCard: true,
  UID: true,
  mobileNumber: true,
} satisfies Record<
  Exclude<keyof CardDavContact, 'eTag' | 'isUnfinished' | 'emailArr' | 'certificates' | 'isInTheBasket'>,
  true
>);

/**
 * Prefix for the stored ETag of a card that must be read again. With it, the ETag differs from the server's, so the next sync
 * fetches the card.
 */
const UNFINISHED = 'unfinished ';
const UNFINISHED_ETAG = `'${UNFINISHED}' || replace(coalesce(etag, ''), '${UNFINISHED}', '')`;

const storedTag = ({ eTag, isUnfinished }: CardDavContact): string =>
  isUnfinished ? `${UNFINISHED}${eTag}` : eTag;

const toRow = (contact: CardDavContact): object => ({
  ...Object.fromEntries(FIELDS.map((field) => [field, contact[field]])),
  etag: storedTag(contact),
  emailArr:
    contact.emailArr || !contact.email ? contact.emailArr : JSON.stringify([{ value: contact.email }]),
  ...(contact.certificates !== undefined && { certificates: storedJson(contact.certificates ?? []) }),
  ...(contact.isInTheBasket !== undefined && { isInTheBasket: contact.isInTheBasket ? 1 : 0 }),
});

/**
 * Stores a card and returns its row id, or 0 if the stored card is the same. Cards are identified by account and URL. A card
 * without a URL is always new.
 */
export function saveCardDavContacInfo(store: Store, contact: CardDavContact): number {
  const { cdAccountId, url, eTag, vCard } = contact;
  return store.transaction(() => {
    const byUrl = `${CARDS} WHERE cdAccountId = ? AND url = ?`;
    const known = url ? store.row<StoredCard>(byUrl, cdAccountId, url) : undefined;
    if (!known) return insertRow(store, 'CardDavContact', { isInTheBasket: 0, ...toRow(contact) });
    // Some servers send no ETags, so compare the text.
    const isSame = (known.eTag ?? '') === storedTag(contact) && (eTag !== '' || known.vCard === vCard);
    if (isSame) return 0;
    // vCards have no phone extension, and those of earlier versions no department, so keep the stored values.
    const { organizationUnit, extension } = known;
    return updateCardDavContacInfo(store, known.id, {
      ...contact,
      organizationUnit: contact.organizationUnit ?? organizationUnit,
      extension: contact.extension ?? extension,
    });
  });
}

/** Returns the id, or 0 if the contact is deleted. */
export const updateCardDavContacInfo = (store: Store, id: number, contact: CardDavContact): number =>
  updateRow(store, 'CardDavContact', { ...toRow(contact), id }) > 0 ? id : 0;

export function getCardDavContact(
  store: Store,
  id: number,
): Pick<StoredCard, 'id' | 'cdAccountId' | 'addressBookId' | 'url' | 'eTag' | 'vCard'> & {
  readonly isUnfinished: boolean;
} {
  const row = store.row<StoredCard & { readonly isOlder: number }>(
    `SELECT id, cdAccountId, addressBookId, url, etag AS eTag, vCard, certificates IS NULL AS isOlder
     FROM CardDavContact WHERE id = ?`,
    id,
  );
  if (!row) throw new Error(`Контакт с идентификатором ${id} не найден`);
  const { isOlder, ...card } = row;
  const isMarked = card.eTag?.startsWith(UNFINISHED) ?? false;
  const eTag = isMarked ? card.eTag!.slice(UNFINISHED.length) : card.eTag;
  // If `certificates` is null, an earlier version stored the card without them, and the next sync must read it again. Saving an
  // edited contact fills the column, so the caller must store `isUnfinished`, too.
  return { ...card, eTag, isUnfinished: isMarked || isOlder === 1 };
}

const REPEATED = `FROM CardDavContact WHERE cdAccountId = ? AND url <> '' GROUP BY url HAVING count(*) > 1`;

/**
 * Converts the URLs that earlier versions stored, often only paths, to full ones. Otherwise the next sync would take the contacts
 * for new ones and lose data that is stored only on this device. Also deletes duplicates, and marks cards that must be read again
 * for their certificates.
 */
export function migrateCardDavContacts(
  store: Store,
  accountId: number,
  bookUrl: string,
  whole: (url: string) => string,
): void {
  const cards = store.rows<{ id: number; url: string }>(
    `SELECT id, url FROM CardDavContact WHERE cdAccountId = ? AND url <> '' AND substr(url, 1, length(?)) <> ?`,
    accountId,
    bookUrl,
    bookUrl,
  );
  // Skip contacts that are already stored under the full URL. Mark the others to be read again: if the user has moved the account
  // to another server, it may have another person at the same path, even with the same ETag.
  const text = `UPDATE CardDavContact SET url = @now, etag = ${UNFINISHED_ETAG} WHERE id = @id AND url = @url
    AND NOT EXISTS (SELECT 1 FROM CardDavContact WHERE cdAccountId = @accountId AND url = @now)`;
  const commands = cards
    .map((card) => ({ ...card, accountId, now: whole(card.url) }))
    .filter(({ now, url }) => now !== url)
    .map((values) => ({ text, values }));
  if (commands.length > 0) store.run(commands);
  // Two processes could store the same card twice, and only the first row would be updated. Keep the first row, or the one that
  // the user has not deleted (`isInTheBasket`).
  if (hasRow(store, `SELECT 1 ${REPEATED} LIMIT 1`, accountId))
    store.run(
      `DELETE FROM CardDavContact WHERE id IN (
         SELECT id FROM (
           SELECT id, row_number() OVER (PARTITION BY url ORDER BY coalesce(isInTheBasket, 0), id) AS place
           FROM CardDavContact WHERE cdAccountId = @accountId AND url <> '')
         WHERE place > 1)`,
      { accountId },
    );
  store.run(
    `UPDATE CardDavContact SET certificates = '[]', etag = ${UNFINISHED_ETAG}
     WHERE cdAccountId = ? AND url <> '' AND certificates IS NULL`,
    accountId,
  );
}

type ListedCard = Omit<StoredCard, 'emailArr' | 'mobileNumber' | 'certificates'> & {
  readonly certificates: readonly PkiItem[];
  readonly emailArr: readonly ContactValue[];
  readonly mobileNumber: readonly ContactValue[];
};

const withLists = (card: StoredCard): ListedCard => ({
  ...card,
  emailArr: readStoredValues(card.emailArr) ?? [],
  mobileNumber: readStoredValues(card.mobileNumber) ?? [],
  certificates: readStoredList(card.certificates) ?? [],
});

export const getCardDavContacts = (store: Store, accountId: number): ListedCard[] =>
  store.rows<StoredCard>(`${CARDS} WHERE cdAccountId = ? ORDER BY id`, accountId).map(withLists);

/** Returns what a sync needs to find changed and deleted cards. */
export const getCardDavETags = (
  store: Store,
  accountId: number,
): (Pick<StoredCard, 'id' | 'eTag' | 'UID'> & { readonly url: string })[] =>
  store.rows(
    'SELECT id, url, etag AS eTag, UID FROM CardDavContact WHERE cdAccountId = ? ORDER BY id',
    accountId,
  );

/** Changes the URL of a contact. Its ETag is deleted: at the new URL, the same ETag may stand for a different card. */
export function setCardDavContactUrl(store: Store, id: number, url: string): void {
  store.run('UPDATE CardDavContact SET url = ?, etag = NULL WHERE id = ?', url, id);
}

function toContact(stored: StoredCard): LocalContact {
  const card = withLists(stored);
  return {
    ...Object.fromEntries(
      getObjectKeys(TEXTS)
        .filter((field) => card[field])
        .map((field) => [field, card[field]]),
    ),
    id: String(card.id),
    type: AddressBookType.cardDav,
    adressBookId: String(card.cdAccountId),
    emailArr: card.emailArr,
    mobileNumber: card.mobileNumber,
    ...(card.certificates.length > 0 && { certificates: card.certificates }),
    UID: card.UID,
    isInTheBasket: card.isInTheBasket,
  };
}

/** Returns all CardDAV contacts in the format that the window uses for contacts of all kinds. Empty texts are left out. */
export const getAllCardDavContactsAsLdapContacts = (store: Store): LocalContact[] =>
  store.rows<StoredCard>(`${CARDS} ORDER BY id`).map(toContact);

/** Returns a CardDAV contact in the format that the window uses for contacts of all kinds, or undefined if it is deleted. */
export const getCardDavContactAsLdapContact = (store: Store, id: number): LocalContact | undefined =>
  store.rows<StoredCard>(`${CARDS} WHERE id = ?`, id).map(toContact)[0];

/** Marks contacts as deleted (`isInTheBasket`) or restores them. Returns the length of `contacts`. */
export function cardDavContactsChangeBasketState(
  store: Store,
  contacts: readonly Pick<LocalContact, 'id' | 'isInTheBasket'>[],
): number {
  const commands = contacts
    .map(({ id, isInTheBasket }) => [!!isInTheBasket, contactRowId(id ?? '')] as const)
    .filter(([, id]) => id > 0)
    .map((values) => ({ text: 'UPDATE CardDavContact SET isInTheBasket = ? WHERE id = ?', values }));
  store.run(commands);
  return contacts.length;
}

export function deletCardDavContactsById(store: Store, id: number): void {
  store.run('DELETE FROM CardDavContact WHERE id = ?', id);
}
