/*
 * Finds local contacts with a common e-mail address and merges the groups chosen from them. The
 * search reads the stored address lists, assigns contacts to groups by address and then loads the
 * names. The merge runs in one transaction with a savepoint for each group, and checks the
 * contacts again, because they may have changed since the groups were built.
 */
import { contactRowId } from '../../shared/contacts/contactIds';
import { groupByKey } from '../../shared/lists';
import { readStoredValues } from '../../shared/contacts/localContacts';
import type {
  DuplicateContact,
  DuplicateContactsGroup,
  LocalContact,
  MergedContacts,
  MergeContactsRequest,
} from '../../types/contacts';
import { deleteLocalContactQuery, getEmailArrayInTableQuery } from '../database';
import { IN_JSON_LIST } from '../database/statements';
import { trySavepoint } from '../database/trySavepoint';
import { dataBase } from '../singletons';
import { joinContacts } from './joinContacts';

/**
 * Groups local contacts that share an e-mail address. Deleted contacts (`isInTheBasket`) are left out. A contact that shares
 * several addresses is listed in only one group.
 */
export function getContactsGroupArr(): DuplicateContactsGroup[] {
  const rows = dataBase.rows<{ id: number; emailArr: string | null }>(
    getEmailArrayInTableQuery('local_contacts'),
  );
  // The Set counts an address once per contact. Without it, a contact that lists the same address
  // twice would look like two contacts sharing it.
  const holders = rows.flatMap(({ id, emailArr }) =>
    [...new Set(readStoredValues(emailArr)?.map(({ value }) => value))].map((email) => ({
      email,
      id,
    })),
  );
  const grouped = new Set<number>();
  const groups: { readonly email: string; readonly ids: readonly number[] }[] = [];
  for (const [email, sharing] of groupByKey(holders, (holder) => holder.email)) {
    if (!email || sharing.length === 1) continue;
    // If contacts 1 and 2 share one address, and 2 and 3 share a later one, the second address is
    // left with 3 alone and forms no group.
    const ids = sharing.map(({ id }) => id).filter((id) => !grouped.has(id));
    for (const id of ids) grouped.add(id);
    if (ids.length > 1) groups.push({ email, ids });
  }
  const names = dataBase.rows<Omit<DuplicateContact, 'email'>>(
    `SELECT id, name, surname, middleName FROM local_contacts WHERE id ${IN_JSON_LIST}`,
    JSON.stringify([...grouped]),
  );
  const people = new Map(names.map((person) => [person.id, person]));
  return groups.map(({ email, ids }) => ids.map((id) => ({ ...people.get(id)!, email })));
}

/**
 * Merges each group into one contact and deletes the others. Skips contacts that were deleted or no longer have the e-mail
 * address of the group. If a group fails, the others are still merged.
 */
export function mergeContacts(orders: readonly MergeContactsRequest[]): {
  readonly contacts: MergedContacts;
  readonly failures: readonly unknown[];
} {
  return dataBase.transaction(() => {
    const results = orders.map((order) => trySavepoint(dataBase, () => mergeGroup(order)));
    // Both arrays come from the same results, but only `contacts` matches `orders` by position:
    // null stands for a group that failed or had fewer than two contacts left.
    return {
      contacts: results.map((one) => (one.status === 'fulfilled' ? one.value : null)),
      failures: results.flatMap((one) => (one.status === 'rejected' ? [one.reason as unknown] : [])),
    };
  });
}

function mergeGroup({ groupContacts, mainId }: MergeContactsRequest): LocalContact | null {
  const address = new Map(groupContacts.map(({ id, email }) => [id, email]));
  const contacts = dataBase
    .getLocalContacts([...address.keys()])
    .filter(
      ({ id, emailArr, isInTheBasket }) =>
        !isInTheBasket && emailArr?.some(({ value }) => value === address.get(contactRowId(id!))),
    );
  if (contacts.length < 2) return null;
  // The requested main contact may have been filtered out above; then the first remaining one
  // takes its place.
  const main = contacts.find(({ id }) => contactRowId(id!) === mainId) ?? contacts[0]!;
  const others = contacts.filter((contact) => contact !== main);
  // Earlier contacts win over later ones. With contacts A, B, C and main B, this is B joined with
  // A, then the result with C. The id stays that of `main`, because `joinContacts` fills only
  // fields that are empty.
  const merged = others.reduce(joinContacts, main);
  const gone = others.map(({ id }) => contactRowId(id!));
  dataBase.saveLocalContacts([merged]);
  dataBase.moveToGroupOfDuplicates(contactRowId(main.id!), gone);
  dataBase.run(deleteLocalContactQuery(gone));
  return merged;
}
