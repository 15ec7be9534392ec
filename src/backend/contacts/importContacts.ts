import { readFile } from 'node:fs/promises';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { propertiesOf, textOf, type VCard } from '../../../platform/vcard/VCard';
import { readVCards } from '../../../platform/vcard/readVCards';
import { SECTION } from '../../constants/sections';
import { groupByKey } from '../../shared/lists';
import { uuidv4 } from '../../shared/uuidv4';
import type { LocalContact, VCardImportResult } from '../../types/contacts';
import { trySavepoint } from '../database/trySavepoint';
import { asErrorMsg } from '../failure';
import { statIfExists } from '../files';
import { dataBase } from '../singletons';
import { convertVcardToLocalContacts } from './cards/convertVcardToLocalContacts';
import { isGroupCard, membersOf, uidOf } from './cards/groupCards';
import { takeLandline } from './cards/landline';
import { getContactsGroupArr } from './duplicates';

/** Imports the contacts and groups of a vCard file into a local address book, either all or none. */
export async function vCardToLocalContacts(path: string, bookId: number): Promise<VCardImportResult> {
  await statIfExists(path);
  const cards = readVCards(await readFile(path));
  // With thousands of contacts each step takes long, so let other tasks of the process run in between.
  await nextTurn();
  const people = cards.filter((card) => !isGroupCard(card));
  const read = await convertVcardToLocalContacts(people);
  const contacts = read.map((contact, index) => takeLandline(contact, people[index]!)).filter(hasContent);
  await nextTurn();
  storeTree(contacts, cards.filter(isGroupCard), bookId);
  await nextTurn();
  const addresses = new Set(contacts.flatMap(({ emailArr }) => emailArr!.map(({ value }) => value)));
  return {
    numberImportContactSuccess: contacts.length,
    numberImportContactTotal: people.length,
    arrMatchedMails: getContactsGroupArr().filter(([first]) => addresses.has(first!.email)),
  };
}

/** False for a card without a name, company, e-mail address and mobile number, even if it has other data. */
const hasContent = ({
  surname,
  name,
  middleName,
  organization,
  emailArr,
  mobileNumber,
}: LocalContact): boolean =>
  [surname, name, middleName, organization, emailArr?.length, mobileNumber?.length].some(Boolean);

const CONTACTS = { title: 'Не удалось сохранить контакт в базу', operation: 'Импорт контактов' };
const GROUPS = { title: 'Не удалось сохранить группу в базу', operation: 'Импорт групп контактов' };

function inStep<T>(step: typeof CONTACTS, work: () => T): T {
  try {
    return work();
  } catch (error) {
    throw asErrorMsg(error, 'vCardToLocalContacts', { ...step, service: SECTION.contacts });
  }
}

function storeTree(contacts: readonly LocalContact[], groupCards: readonly VCard[], bookId: number): void {
  const storedContacts = dataBase.getLocalContactUids();
  const members = groupCards.map(membersOf);
  const named = new Set(members.flat());

  // Groups refer to their members by UID and mean the contacts in the same file. If a stored contact has the same UID as a
  // member, the imported one gets a new UID, so that the two are not confused.
  const isTaken = (UID: string): boolean => named.has(UID) && storedContacts.has(UID);
  const storeContacts = dataBase.prepareNewContacts(
    contacts.map((contact) =>
      contact.UID && !isTaken(contact.UID) ? contact : { ...contact, UID: uuidv4() },
    ),
  );
  const newContacts = groupByKey(contacts.keys(), (index) => contacts[index]!.UID);
  dataBase.transaction(() => {
    const storedGroups = dataBase.getGroupUids();
    const contactIds = inStep(CONTACTS, storeContacts);
    dataBase.putContactsIntoGroup(contactIds, bookId);

    const newGroups = new Map<string, number>();
    const groupIds = groupCards.map((card) => {
      const uid = uidOf(card) ?? uuidv4();
      const isFree = !storedGroups.has(uid) && !newGroups.has(uid);
      const id = inStep(GROUPS, () => dataBase.createGroup(nameOf(card), isFree ? uid : uuidv4(), bookId));
      if (!newGroups.has(uid)) newGroups.set(uid, id);
      return id;
    });

    const placed = new Set<number>();
    for (const [index, groupId] of groupIds.entries()) {
      const people = members[index]!.flatMap(
        (uid) => newContacts.get(uid)?.map((one) => contactIds[one]!) ?? storedContacts.get(uid) ?? [],
      );
      dataBase.putContactsIntoGroup([...new Set(people)], groupId);
      for (const uid of members[index]!) {
        const subgroup = newGroups.get(uid) ?? storedGroups.get(uid);
        // A subgroup belongs to the first group that lists it. `groupByGroup` throws if a group would contain itself; the
        // subgroup then stays where it is.
        if (subgroup === undefined || placed.has(subgroup)) continue;
        const { status } = trySavepoint(dataBase, () => dataBase.groupByGroup(subgroup, groupId));
        if (status === 'fulfilled') placed.add(subgroup);
      }
    }
  });
}

function nameOf(card: VCard): string {
  const [name = ''] = propertiesOf(card, 'FN').map(textOf);
  return name.trim() || 'Без названия';
}
