import { EMPTY_PHONE } from '../../constants/addressBooks';
import { contactRowId } from '../../shared/contactIds';
import { groupByKey } from '../../shared/lists';
import { readStoredList } from '../../shared/localContacts';
import type {
  ContactValue,
  DuplicateContact,
  DuplicateContactsGroup,
  LocalContact,
} from '../../types/contacts';
import { deleteLocalContactQuery, getEmailArrayInTableQuery } from '../database';
import { dataBase } from '../singletons';

/**
 * Local contacts that share an e-mail address, outside the basket. Each contact stands in one group only: that of the
 * first address which it shares.
 */
export function getContactsGroupArr(): DuplicateContactsGroup[] {
  const rows = dataBase.rows<{ id: number; emailArr: string | null }>(
    getEmailArrayInTableQuery('local_contacts'),
  );
  const holders = rows.flatMap(({ id, emailArr }) =>
    [...new Set(readStoredList<ContactValue>(emailArr)?.map(valueOf))].map((email) => ({ email, id })),
  );
  const grouped = new Set<number>();
  const groups: DuplicateContactsGroup[] = [];
  for (const [email, sharing] of groupByKey(holders, (holder) => holder.email)) {
    if (!email || sharing.length === 1) continue;
    const ids = sharing.map(({ id }) => id).filter((id) => !grouped.has(id));
    for (const id of ids) grouped.add(id);
    if (ids.length > 1) groups.push(ids.map((id) => toDuplicate(id, email)));
  }
  return groups;
}

function toDuplicate(id: number, email: string): DuplicateContact {
  const { name = null, surname = null, middleName = null } = dataBase.getLocalContact(id);
  return { id, name, surname, middleName, email };
}

/**
 * Folds contacts into one and deletes the others. What the kept one says itself wins; where it says nothing, the first
 * other one that does is heard.
 */
export function mergeContacts(ids: readonly number[], mainId: number): LocalContact {
  return dataBase.transaction(() => {
    const contacts = [...new Set(ids)].map((id) => dataBase.getLocalContact(id));
    if (contacts.some(({ isInTheBasket }) => isInTheBasket)) throw new Error('Контакт лежит в корзине');
    const main = contacts.find(({ id }) => contactRowId(id!) === mainId) ?? contacts[0];
    if (!main) throw new Error('Нет контактов для объединения');
    const others = contacts.filter((contact) => contact !== main);
    const merged = contacts.reduce(fold, main);
    dataBase.saveLocalContacts([merged]);
    dataBase.run(deleteLocalContactQuery(others.map(({ id }) => id!)));
    return merged;
  });
}

const isEmpty = (value: unknown): boolean => !value || value === EMPTY_PHONE;

function fold(kept: LocalContact, other: LocalContact): LocalContact {
  const missing = Object.entries(other).filter(([key]) => isEmpty(kept[key as keyof LocalContact]));
  return {
    ...kept,
    ...Object.fromEntries(missing),
    emailArr: joinLists(kept.emailArr, other.emailArr, valueOf),
    mobileNumber: joinLists(kept.mobileNumber, other.mobileNumber, valueOf),
    certificates: joinLists(kept.certificates, other.certificates, ({ hash, x509 }) => hash ?? x509),
  };
}

const valueOf = ({ value }: ContactValue): string => value;

/** Both lists, without what the first one has already. */
function joinLists<Item>(
  list: readonly Item[] | null | undefined,
  other: readonly Item[] | null | undefined,
  keyOf: (item: Item) => unknown,
): Item[] {
  const known = new Set(list?.map(keyOf));
  return [...(list ?? []), ...(other ?? []).filter((item) => !known.has(keyOf(item)))];
}
