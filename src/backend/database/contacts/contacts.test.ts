/*
 * Runs the contact functions against a real store and checks both what they return and the raw
 * rows they leave behind. The helpers build a directory entry, an account or a card with defaults,
 * so a test spells out just the values it is about. Within a test the steps share one store and
 * build on each other: expected ids such as 1, 2 and 3 follow from the order of the earlier
 * writes, so moving or adding a write shifts them.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { AddressBookType, SyncOrder } from '../../../constants/addressBooks';
import type { CardDavAccount, CardDavContact, LdapEntry } from '../../../types/contacts';
import { eachMailStore } from '../eachMailStore.fixture';

const store = eachMailStore();

/**
 * Sorting by id lets the tests compare rows by position. The table name is put into the text
 * because SQL cannot bind a name as a parameter.
 */
const rowsOf = (table: string) => store.dataBase.executeQuery(`SELECT * FROM ${table} ORDER BY id`, true);
const anEntry = (uid: string, attributes: Record<string, (string | Uint8Array)[]> = {}): LdapEntry => ({
  dn: `uid=${uid},ou=Отдел,dc=office,dc=ru`,
  cn: 'Анна Иванова',
  path: 'dc=ru/dc=office/ou=Отдел',
  attributes: Object.entries({ cn: ['Анна Иванова'], ...attributes }).map(([type, vals]) => ({ type, vals })),
});
/**
 * The password is a distinctive text, because a later test searches the raw database files for it.
 */
const anAccount = (account: Partial<CardDavAccount> = {}): Omit<CardDavAccount, 'id'> => ({
  name: 'Книга',
  serverUrl: 'https://dav.ru',
  username: 'a',
  password: 'dav-secret',
  lastUpdate: 0,
  syncFailed: 0,
  syncOrder: SyncOrder.bothWays,
  syncPeriod: 0,
  copyHereNewLocalContacts: 0,
  lastSyncTimestamp: 0,
  ...account,
});
/**
 * The cast hides omitted fields such as cdAccountId from the compiler, so the caller has to pass
 * them.
 */
const aCard = (card: Partial<CardDavContact>): CardDavContact =>
  ({ url: '/1.vcf', eTag: 'v1', vCard: 'BEGIN', name: 'Анна', email: 'a@x', ...card }) as CardDavContact;

it('stores people of a directory by their whole name there, each with the lists of its latest state', () => {
  const { dataBase } = store;
  const photo = new Uint8Array([1, 2, 3]);
  const first = anEntry('1', { O: ['Завод'], mail: ['a@x', 'b@x'], mobile: ['1'], userCertificate: [photo] });
  // The null dn makes storing this entry fail. Its savepoint is rolled back and the loop goes on,
  // so the call returns 2 and the entry after it gets id 2.
  const broken = { ...anEntry('3'), dn: null as unknown as string };
  expect(dataBase.ldapUpdateContacts([first, broken, anEntry('2')], 5)).toBe(2);
  // The same dn in the same directory updates row 1. The attribute O is now missing, so
  // organization becomes null, and the old phone and certificate rows are deleted.
  expect(dataBase.ldapUpdateContacts([anEntry('1', { TITLE: ['Директор'], mail: ['c@x'] })], 5)).toBe(1);
  // The same dn under profile 6 is another person, hence a third row.
  expect(dataBase.ldapUpdateContacts([anEntry('1')], 6)).toBe(1);

  expect(rowsOf('tblLdapUser')).toMatchObject([
    { id: 1, dn: first.dn, title: 'Директор', organization: null, adressBookId: 5 },
    { id: 2, parent: first.path, name: 'Анна Иванова' },
    { id: 3, adressBookId: 6 },
  ]);
  expect(rowsOf('tblLdapEmail')).toMatchObject([
    { contactId: 1, type: 'mail', email: 'c@x', adressBookId: 5 },
  ]);
  expect([rowsOf('tblLdapTelephone'), rowsOf('tblLdapCertificate')]).toEqual([[], []]);
  // The first three units belong to profile 5, and profile 6 has its own after them. A root is
  // stored as its own parent, which is how ldapFindRoot recognises it.
  expect(rowsOf('tblLdapFolders').slice(0, 3)).toMatchObject([
    { path: 'dc=ru', name: 'dc=ru', parent: 'dc=ru' },
    { path: 'dc=ru/dc=office', name: 'dc=office', parent: 'dc=ru' },
    { path: first.path, name: 'ou=Отдел', parent: 'dc=ru/dc=office' },
  ]);
  expect(dataBase.ldapFindRoot()).toHaveLength(2);
});

it('finds units and attributes of a directory however they are spelled', () => {
  const { dataBase } = store;
  const base = 'DC=ru/DC=Office';
  // The option after the semicolon is cut off before the attribute is looked up, and the single
  // byte 1 is stored as the base64 text AQ==.
  dataBase.ldapUpdateContacts([anEntry('1', { 'userCertificate;binary': [new Uint8Array([1])] })], 5);
  // The parent is found despite its upper-case Cyrillic, so one unit is added to the three stored
  // ones, under the spelling stored first.
  dataBase.ldapUpdateContacts([{ ...anEntry('2'), path: `${base}/OU=ОТДЕЛ/ou=Бюро` }], 5);
  expect(rowsOf('tblLdapCertificate')).toMatchObject([{ contactId: 1, x509: 'AQ==' }]);
  const unit = 'dc=ru/dc=office/ou=Отдел';
  expect(rowsOf('tblLdapUser')).toMatchObject([{ parent: unit }, { parent: `${unit}/ou=Бюро` }]);
  expect(rowsOf('tblLdapFolders')).toHaveLength(4);
  dataBase.ldapSetModifyDate(base, '20240305100000.0Z', 5);
  // Profile 6 has no contacts, so its stamp is an empty text.
  const stamps = [5, 6].map((id) => dataBase.ldapGetModifyDate(base.toUpperCase(), id));
  expect(stamps).toEqual(['20240305100000.0Z', '']);
});

it('keeps the state of a directory account, and says when none is named', () => {
  const { dataBase } = store;
  dataBase.executeCommand('INSERT INTO ldap_connection_params (name) VALUES (?)', true, 'Каталог');
  dataBase.updateLdapProfileSearchBase(1, 'dc=ru');
  dataBase.updateLdapProfileUpdateDate(1);
  dataBase.setLdapSyncFailFlag(1, true);
  const [profile] = dataBase.getAllLdapProfiles();
  // The flag is passed as true and read back as 1. The time is stored as text in whole seconds,
  // hence ten digits.
  expect(profile).toMatchObject({
    searchBase: 'dc=ru',
    syncFailed: 1,
    lastUpdate: expect.stringMatching(/^\d{10}$/),
  });
  expect(() => dataBase.updateLdapProfileUpdateDate(0)).toThrow(
    expect.objectContaining({ title: 'Не удалось обновить дату обновления профиля', service: 'Контакты' }),
  );
});

it('knows a card by account and address, and writes it only when the server has changed it', () => {
  const { dataBase } = store;
  const [one, two] = [dataBase.saveCardDavAccount(anAccount()), dataBase.saveCardDavAccount(anAccount())];
  const save = (card: Partial<CardDavContact>) =>
    dataBase.saveCardDavContacInfo(aCard({ cdAccountId: one, ...card }));
  const first = save({ organizationUnit: 'Цех 5' });
  // The second save repeats the tag v1, so it returns 0 and its new name is not written. The third
  // has a new tag and updates card 1.
  expect([first, save({ name: 'Ольга' }), save({ eTag: 'v2', name: 'Ольга' })]).toEqual([1, 0, 1]);
  // The card has no department, so the stored one is kept.
  const changed = { name: 'Ольга', organizationUnit: 'Цех 5' };
  expect(dataBase.getCardDavContactAsLdapContact(1)).toMatchObject(changed);
  // The same address in another account is a separate card, and a card without an address never
  // matches a stored one, so two such saves give ids 3 and 4.
  expect([save({ cdAccountId: two }), save({ url: '' }), save({ url: '' })]).toEqual([2, 3, 4]);
  // Without a tag the card text decides: an equal text returns 0, a different one updates card 5.
  const untagged = { url: '/2.vcf', eTag: '' };
  expect([save(untagged), save(untagged), save({ ...untagged, vCard: 'new' })]).toEqual([5, 0, 5]);

  expect(dataBase.getCardDavContact(1)).toMatchObject({ eTag: 'v2', url: '/1.vcf', cdAccountId: one });
  expect(dataBase.getCardDavContacts(two)).toMatchObject([
    { id: 2, eTag: 'v1', emailArr: [{ value: 'a@x' }] },
  ]);
  expect(dataBase.updateCardDavContacInfo(99, aCard({ cdAccountId: one }))).toBe(0);
  // Neither 0 nor x is the id of a stored card, yet the call returns 3 for the three items. The id
  // with a suffix reaches card 2.
  const basket = ['0', 'x', '2.cardDav'].map((id) => ({ id, isInTheBasket: true }));
  expect(dataBase.cardDavContactsChangeBasketState(basket)).toBe(3);
  const birthday = String(new Date(1990, 4, 1));
  // Invalid values that an earlier version may have stored.
  const lists = { mobileNumber: '""', emailArr: '[null,{"value":7}]', email: null, note: '' };
  dataBase.updateCardDavContacInfo(1, aCard({ cdAccountId: one, birthday, ...lists }));
  const [contact, other] = dataBase.getAllCardDavContactsAsLdapContacts();
  // toEqual accepts a missing key for undefined but not for null, so the null email and the empty
  // note must be left out, while UID stays null. The department kept by the earlier save is gone
  // after this direct update.
  expect(contact).toEqual({
    id: '1',
    adressBookId: String(one),
    type: AddressBookType.cardDav,
    name: 'Анна',
    birthday,
    UID: null,
    emailArr: [{ value: '7' }],
    mobileNumber: [],
    isInTheBasket: 0,
  });
  expect(other!.isInTheBasket).toBe(1);
  const certificates = [{ hash: 'a', x509: 'PEM' }];
  // The second update names no certificates and must not erase those written by the first.
  for (const named of [{ certificates }, {}])
    dataBase.updateCardDavContacInfo(1, aCard({ cdAccountId: one, ...named }));
  expect(dataBase.getAllCardDavContactsAsLdapContacts()[0]).toMatchObject({ certificates });

  dataBase.deletCardDavContactsById(1);
  expect(() => dataBase.getCardDavContact(1)).toThrow('Контакт с идентификатором 1 не найден');
  // Cards 3, 4 and 5 belong to this account and go with it, which leaves card 2 of the other
  // account.
  dataBase.deleteCardDavAccount(one);
  expect(dataBase.getAllCardDavContactsAsLdapContacts().map(({ id }) => id)).toEqual(['2']);
  expect(() => dataBase.modifyCardDavAccount({ ...anAccount(), id: one })).toThrow('не найден');
});

it('gives an account its address books and time of download, and lets no password into the file', () => {
  const { dataBase, file } = store;
  const id = dataBase.saveCardDavAccount(anAccount());
  dataBase.modifyCardDavAccount({ ...anAccount({ name: 'Другая', password: 'new-secret' }), id });
  dataBase.setLastUpdateTime(id, 1_709_632_800_000);
  expect(dataBase.getCardDavAccount(id)).toMatchObject({ name: 'Другая', password: 'new-secret' });
  expect([dataBase.getLastUpdateTime(id), dataBase.getLastUpdateTime(99)]).toEqual([1_709_632_800_000, 0]);
  const book = { cdAccountId: id, url: 'https://dav.ru/book' };
  // Saving the same book again returns the existing id and adds no row.
  expect([dataBase.saveCardDavAddressBook(book), dataBase.saveCardDavAddressBook(book)]).toEqual([1, 1]);
  expect(dataBase.getCardDavAddressBook(id)).toEqual([{ id: 1, ...book }]);

  // SQLite can keep recent writes in files beside the database, so the whole directory is read. In
  // latin1 each byte becomes one character, which keeps ASCII text searchable in binary data.
  const onDisk = readdirSync(dirname(file)).map((name) => readFileSync(join(dirname(file), name), 'latin1'));
  // Shows that the stored password has reached the disk; otherwise the next check could pass on
  // files that do not hold it yet.
  expect(onDisk.join()).toContain('sealed:1:');
  expect(onDisk.join()).not.toMatch(/dav-secret|new-secret/);
});

it('names the last four people with whom an account has written, each once and never itself', async () => {
  const { dataBase, accountId, folders, save } = store;
  const write = async (from: string, folderId = folders.INBOX) =>
    dataBase.threadMessage(await save({ from, to: 'Анна <ANNA@b.ru>', folderId }));
  expect(dataBase.getContactsByRecentMessages(accountId)).toEqual([]);
  for (const name of ['a', 'b', 'c', 'joanna', 'd']) await write(`Имя <${name}@b.ru>`);
  await write('"Другое имя" <C@b.ru>');
  await write('trash@b.ru', folders.Trash);
  const recent = dataBase.getContactsByRecentMessages(accountId).map(({ contactEmail }) => contactEmail);
  expect(recent).toEqual(['"Другое имя" <C@b.ru>', 'Имя <d@b.ru>', 'Имя <joanna@b.ru>', 'Имя <b@b.ru>']);
});

it('writes a contact into the tables of earlier programs', () => {
  const { dataBase } = store;
  const contact = { surname: 'Иванова', name: 'Анна', emails: [{ email: 'a@x' }], certs: ['pem'] };
  const addr = [{ city: 'Тверь', house: '1' }];
  expect(dataBase.newContact({ ...contact, telephones: [{ number: '1' }], addr })).toBe(1);
  // An empty surname and no other name give an empty full name, so nothing is inserted.
  expect(dataBase.newContact({ surname: '' })).toBe(-1);
  const read = (table: string) => dataBase.executeQuery(`SELECT * FROM ${table}`, true);
  expect(read('tblContact')).toMatchObject([{ fullname: 'Иванова Анна' }]);
  expect(read('tblAddress')).toMatchObject([{ contactId: 1, address: 'Тверь,1' }]);
  expect([read('tblEmail'), read('tblTelephone'), read('tblCertificate')]).toMatchObject([
    [{ email: 'a@x' }],
    [{ number: '1' }],
    [{ certificate: 'pem' }],
  ]);
});
