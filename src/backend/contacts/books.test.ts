/*
 * Sends address books through vCard files and back, and merges duplicate contacts, with a real
 * database and certificate store. Most tests save people and groups, export them or write cards by
 * hand, import the file into a book and compare the resulting tree of names. Id 0 stands for the
 * built-in book. The tests share the database and reuse file names in the temporary folder, so
 * they must run one after another.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { encode } from 'iconv-lite';
import { beforeAll, beforeEach, expect, it } from 'vitest';
import { EMPTY_PHONE } from '../../constants/addressBooks';
import { toLocalContact } from '../../shared/contacts/localContacts';
import type { LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import { describeCertificate } from '../crypto/pkiItems';
import { openDataFolder } from '../dataFolder';
import { certStore, dataBase } from '../singletons';
import { getContactsGroupArr, mergeContacts } from './duplicates';
import { cardOfContact, exportContacts, fileNameOf } from './exportContacts';
import { vCardToLocalContacts } from './importContacts';

let certificate: PkiItem;
// The certificate is made once for all tests. It outlives the cleaning before each test, which
// empties only contacts, groups and their links.
beforeAll(async () => {
  await openDataFolder();
  const made = certStore.certificateRequest({
    certificateRequests: { '2_5_4_3': 'Анна' },
    CRKeyParametres: { digitalSignature: true, containerName: 'anna' },
    selfSigned: true,
  });
  certificate = describeCertificate(made);
});
// Expectations such as `treeOf(0)` list the whole built-in book, so a row left by an earlier test
// would break them. `Group` is quoted because it is a keyword in SQL.
beforeEach(() =>
  dataBase.run(
    ['local_contacts', '"Group"', 'GroupByGroup', 'GroupByContact'].map((table) => `DELETE FROM ${table}`),
  ),
);

function importText(text: string, bookId: number, charset = 'utf8') {
  const path = join(tmpdir(), 'contacts.vcf');
  // Templates here use bare line feeds, while vCard lines end with CRLF. Encoding by hand lets a
  // test write bytes that are not UTF-8.
  writeFileSync(path, encode(text.replaceAll('\n', '\r\n'), charset));
  return vCardToLocalContacts(path, bookId);
}
const contactsIn = (id: number): LocalContact[] => dataBase.getChildContacts(id).map(toLocalContact);
/**
 * Saving alone gives a contact no place. The second call links it to a group or, if `parentId` is
 * a book, directly to that book.
 */
const save = (contact: LocalContact, parentId: number): number => {
  const [id] = dataBase.saveLocalContacts([contact]);
  dataBase.putContactIntoGroup(id!, parentId);
  return id!;
};

/** Names of contacts, and of groups with their content. */
const treeOf = (id: number): unknown[] => [
  ...contactsIn(id).map(({ name }) => name),
  ...dataBase.getChildGroups(id).map((group) => ({ [group.name]: treeOf(group.id) })),
];

/**
 * Commas, semicolons, slashes and a line break are also separators in a vCard, so these values
 * come back whole only if export escapes them and import undoes it. Month 4 is May, because months
 * count from 0.
 */
const anna: LocalContact = {
  UID: '6c1f7a52-0000-4000-8000-000000000001',
  surname: 'Петрова',
  name: 'Анна',
  middleName: 'Ивановна',
  email: 'anna@example.ru',
  emailArr: [{ value: 'anna@example.ru' }, { value: 'a@home.ru' }],
  mobileNumber: [{ value: '+7 916 123-45-67' }],
  cityNumber: '+7 (495) 123-45-67',
  extension: '987',
  organization: 'ООО «Ромашка, и Ко»; филиал',
  organizationUnit: 'Продажи / Отдел; опт',
  title: 'Инженер',
  address: 'ул. Ленина, д. 5; стр. 1',
  city: 'Москва',
  region: 'Москва',
  postIndex: '101000',
  birthday: new Date(1990, 4, 1),
  note: 'Звонить\nпосле 10',
  photo: 'data:image/png;base64,iVBORw0KGgo=',
};

it('brings an address book back from its file: people with all that they have, in their groups', async () => {
  const book = dataBase.createAddressBook('Работа');
  const outer = dataBase.createGroup('Отдел', '', book);
  const inner = dataBase.createGroup('Бюро', '', outer);
  dataBase.createGroup('Пустая', '', inner);
  const id = save({ ...anna, certificates: [certificate] }, inner);
  save({ name: 'Без адреса', mobileNumber: anna.mobileNumber!, cityNumber: '84951234567' }, book);
  save({ name: 'Без идентификатора', cityNumber: EMPTY_PHONE, extension: '1204' }, outer);
  save({ name: 'Удалённый', UID: 'gone', isInTheBasket: true }, outer);
  const path = join(tmpdir(), 'book.vcf');
  // Three people and the groups Отдел, Бюро and Пустая make 6 cards. The contact in the basket
  // gets none.
  expect(await exportContacts({ path, bookId: book })).toBe(6);
  expect(readFileSync(path, 'utf8')).not.toContain('gone');

  const other = dataBase.createAddressBook('Копия');
  const result = await vCardToLocalContacts(path, other);
  expect(treeOf(other)).toEqual([
    'Без адреса',
    { Отдел: ['Без идентификатора', { Бюро: ['Анна', { Пустая: [] }] }] },
  ]);
  // The counts cover people, not groups. The original Анна is still in the first book, so her
  // address now matches twice: the old contact comes first in the pair, the imported one second.
  expect(result).toMatchObject({
    numberImportContactSuccess: 3,
    numberImportContactTotal: 3,
    arrMatchedMails: [[{ id, email: 'anna@example.ru' }, { name: 'Анна' }]],
  });
  expect(contactsIn(other)).toMatchObject([
    { mobileNumber: anna.mobileNumber, cityNumber: '84951234567', extension: null },
  ]);
  // The placeholder in place of a city number must not take the extension with it.
  expect(contactsIn(dataBase.getChildGroups(other)[0]!.id)).toMatchObject([{ extension: '1204' }]);
  const copy = dataBase.getLocalContact(result.arrMatchedMails[0]![1]!.id);
  // The copy needs a UID of its own, since the original keeps the old one in the same database.
  // The birthday comes back as text, hence `String`.
  expect(copy).toMatchObject({
    ...anna,
    UID: expect.not.stringContaining(anna.UID!) as string,
    birthday: String(anna.birthday),
    certificates: [{ hash: certificate.hash, x509: certificate.x509 }],
  });
  expect(fileNameOf(await cardOfContact(copy.id!))).toBe('АннаИвановнаПетрова');
});

it('exports with the built-in address book whom an earlier version has left in no group, or in one that has gone', async () => {
  const group = dataBase.createGroup('Отдел', '', 0);
  // Only index 1, «В группе», goes into the group; the other three start directly in the built-in
  // book.
  for (const [place, name] of ['Здесь', 'В группе', 'В исчезнувшей', 'Нигде'].entries())
    save({ name }, place === 1 ? group : 0);
  // No group has the id 999, so this link leads nowhere. The next statement removes the link of
  // «Нигде» altogether. A walk down from the book would find neither of them.
  dataBase.run(
    `UPDATE GroupByContact SET parentGroupId = 999 WHERE contactId = (SELECT id FROM local_contacts WHERE name = 'В исчезнувшей')`,
  );
  dataBase.run(
    `DELETE FROM GroupByContact WHERE contactId = (SELECT id FROM local_contacts WHERE name = 'Нигде')`,
  );
  // Contacts of earlier versions may only have the hash of a certificate that is no longer in the store.
  const lost = { type: 'CERTIFICATE', hash: 'ab'.repeat(20) } as const;
  // An entry with only a hash and an empty one must not stop the export of the contact or of the
  // others.
  save({ name: 'С сертификатами', certificates: [lost, {}, certificate] }, 0);
  const path = join(tmpdir(), 'built-in.vcf');
  await exportContacts({ path, bookId: 0 });
  await vCardToLocalContacts(path, dataBase.createAddressBook('Копия'));
  expect(treeOf(dataBase.getLocalAddressBooks().at(-1)!.id)).toEqual([
    'Здесь',
    'С сертификатами',
    'В исчезнувшей',
    'Нигде',
    { Отдел: ['В группе'] },
  ]);
});

it('puts nobody into a group who only has the identifier of a member', async () => {
  const book = dataBase.createAddressBook('Работа');
  const group = dataBase.createGroup('Совет', '', book);
  for (const name of ['Анна', 'Борис']) save({ name, UID: 'same' }, book);
  // All three share one UID. If members were matched by it alone, Анна and Борис would land in
  // «Совет» too.
  save({ name: 'Вера', UID: 'same' }, group);
  const path = join(tmpdir(), 'same.vcf');
  await exportContacts({ path, bookId: book });
  const other = dataBase.createAddressBook('Копия');
  await vCardToLocalContacts(path, other);
  expect(treeOf(other)).toEqual(['Анна', 'Борис', { Совет: ['Вера'] }]);
});

/**
 * The empty last element ends the card with a line break, so that cards can be joined with `+`.
 */
const card = (...lines: string[]): string =>
  ['BEGIN:VCARD', 'VERSION:3.0', ...lines, 'END:VCARD', ''].join('\n');
/**
 * The identifier also serves as the name, so the expected trees can use it. `Group` has a capital
 * here and a small letter in other cases, and both must be recognised.
 */
const group = (uid: string, ...members: string[]): string =>
  card(`UID:${uid}`, `FN:${uid}`, 'KIND:Group', ...members.map((member) => `MEMBER:urn:uuid:${member}`));

// Each row has a title, the group cards and the expected tree. Nobody may vanish in a loop: when
// `a` and `b` name each other, `b` goes into `a` and the link back is dropped. A group named by
// two others goes into the first, and unknown members are skipped.
it.each<[string, string, unknown[]]>([
  ['a group that names itself', group('a', 'a', 'Анна'), ['старая', { a: ['Анна'] }]],
  ['groups that name each other', group('a', 'b') + group('b', 'a'), ['старая', 'Анна', { a: [{ b: [] }] }]],
  [
    'one group in two',
    group('a', 'c') + group('b', 'c') + group('c'),
    ['старая', 'Анна', { a: [{ c: [] }] }, { b: [] }],
  ],
  [
    'a group without name and identifier',
    card('KIND:group', 'MEMBER:Анна'),
    ['старая', { 'Без названия': ['Анна'] }],
  ],
  [
    'a group as phones write it',
    card('FN:Друзья', 'X-ADDRESSBOOKSERVER-KIND:group', 'X-ADDRESSBOOKSERVER-MEMBER:urn:uuid:Анна'),
    ['старая', { Друзья: ['Анна'] }],
  ],
  ['somebody who is in the book', group('a', 'old', 'nobody'), ['Анна', { a: ['старая'] }]],
])('imports %s, and loses nobody', async (_, groups, tree) => {
  save({ name: 'старая', UID: 'old' }, 0);
  const result = await importText(card('FN:Анна', 'UID:Анна') + groups + card('X-EMPTY:1'), 0);
  expect(treeOf(0)).toEqual(tree);
  // The card with only `X-EMPTY` counts in the total but not as a success: Анна makes 1 of 2.
  // Group cards count in neither.
  expect(result).toMatchObject({ numberImportContactSuccess: 1, numberImportContactTotal: 2 });
});

it('reads what a card says in its own words', async () => {
  // Several lines must yield nothing: the empty address, the birthday whose year is marked as
  // omitted, the PGP key and the link to a certificate that cannot be fetched. `ROLE` fills the
  // title, and the phone loses its `tel:` prefix.
  const text = card(
    'FN:Щукин Пётр',
    'EMAIL:',
    'TEL;VALUE=uri:tel:+7-495-1',
    'KIND:individual',
    'ROLE:Директор',
    'BDAY;X-APPLE-OMIT-YEAR=1604:1604-05-01',
    'KEY;TYPE=PGP;ENCODING=b:AAAA',
    `KEY:data:application/pkix-cert;base64,${certificate.x509}`,
    'KEY:http://127.0.0.1:1/a.cer',
  );
  // The file does not name its charset, so the import has to recognise it from the bytes. 30
  // February is no date and becomes null, and the missing name is taken from the address before
  // the `@`.
  await importText(text + card('EMAIL:olga@x.ru', 'BDAY:19990230'), 0, 'windows-1251');
  const [peter, olga] = contactsIn(0);
  expect(peter).toMatchObject({
    name: 'Щукин Пётр',
    emailArr: [],
    mobileNumber: [{ value: '+7-495-1' }],
    title: 'Директор',
    birthday: null,
    certificates: [{ hash: certificate.hash }],
  });
  expect(olga).toMatchObject({ name: 'olga', email: 'olga@x.ru', birthday: null });
});

it('leaves no more marks on a letter of a name than languages have', async () => {
  await importText(card(`N:Йод e${'\u0301'.repeat(9000)}!;Анна`), 0);
  // Of 9000 combining accents 30 remain, and the text after them is kept.
  expect(contactsIn(0)).toMatchObject([{ surname: `Йод e${'\u0301'.repeat(30)}!`, name: 'Анна' }]);
});

it('stays quick when hardly anything stands where a certificate has its address', async () => {
  // There is no expectation: if the search for an address took time that grows with the square of
  // the million spaces, the test would run into its time limit.
  await importText(card('FN:Анна', `KEY:http://${' '.repeat(1_000_000)}x`), 0);
});

it('finds contacts with one address, each once, and folds them into the one that is kept', () => {
  const emails = (...values: string[]) => ({ emailArr: values.map((value) => ({ value })) });
  // `x` stands twice in this contact, yet it may appear only once in the group found below.
  const first = save({ name: 'А', ...emails('x', 'x', 'y'), mobileNumber: [{ value: '1' }] }, 0);
  const group1 = dataBase.createGroup('Группа', '', 0);
  const second = save(
    { name: 'Б', surname: 'Я', ...emails('x', 'y', 'z'), certificates: [certificate] },
    group1,
  );
  const third = save(
    { name: 'В', note: 'в', cityNumber: '2', ...emails('x'), certificates: [certificate] },
    0,
  );
  save({ name: 'Г', ...emails('z', 'X') }, 0);
  save({ name: 'Д', ...emails('X'), isInTheBasket: true }, 0);
  const groups = getContactsGroupArr();
  // There is one group, for `x`. Г shares `z` with Б, but Б is already listed and is not reported
  // again. Capital `X` does not match `x`, and Д, who also has `X`, is in the basket and does not
  // count.
  expect(groups).toMatchObject([[{ id: first, email: 'x' }, { id: second }, { id: third, name: 'В' }]]);

  const gone = { ...groups[0]![0]!, id: 99 };
  const order = { groupContacts: [...groups[0]!, gone], mainId: second };
  // The same order is given twice, with a contact that does not exist. The first run merges what
  // is there; the second finds nothing left to join and gives null.
  const [merged, again] = mergeContacts([order, order]).contacts;
  expect(again).toBeNull();
  // Б keeps its own names and only gains what it lacks: the mobile number of А, the city number
  // and note of В. The certificate that Б and В share stays single.
  expect(merged).toMatchObject({
    id: `${second}.local`,
    name: 'Б',
    surname: 'Я',
    note: 'Из объединённого контакта: А\nв\nИз объединённого контакта: В',
    cityNumber: '2',
    mobileNumber: [{ value: '1' }],
    certificates: [{ hash: certificate.hash }],
  });
  expect(merged!.emailArr).toHaveLength(3);
  // The stored contact is the expected value here, so the returned one must agree with the
  // database, and Б must still lie in its group.
  expect([merged]).toMatchObject(contactsIn(group1));
  expect(contactsIn(0).map(({ name }) => name)).toEqual(['Г', 'Д']);
});

it('keeps in a group whoever is joined with a member of it, unless he lies in another one', () => {
  const book = dataBase.createAddressBook('Работа');
  const [partners, council] = ['Партнёры', 'Совет'].map((name) => dataBase.createGroup(name, '', book));
  const inner = dataBase.createGroup('Север', '', partners!);
  // Creates one contact in each place, all with an address unique to this call, and merges them
  // into the first. The result shows where that one lies afterwards; this `join` hides the one for
  // paths.
  const join = (...places: number[]) => {
    const email = `${places.join('-')}@x.ru`;
    const people = places.map((place) => save({ name: email, email, emailArr: [{ value: email }] }, place));
    mergeContacts([{ groupContacts: people.map((id) => ({ id, email })) as never, mainId: people[0]! }]);
    return dataBase.rows('SELECT parentGroupId AS id FROM GroupByContact WHERE contactId = ?', people[0]!);
  };
  // From the book itself or from «Партнёры», the kept contact moves down into «Север», which lies
  // below both. From «Совет» or the built-in book it stays, because «Север» is in another branch.
  // Each result has exactly one row, so no second link remains.
  expect([join(book, inner), join(partners!, 0, inner), join(council!, inner), join(0, inner)]).toEqual(
    [inner, inner, council, 0].map((id) => [{ id }]),
  );
});
