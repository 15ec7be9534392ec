/*
 * Runs saving, downloading and deleting of CardDAV contacts end to end, against a server started
 * for these tests and the real local database. A test changes cards either as another device,
 * through `phone`, or as the application, through `save`, `remove` and `download`, and then
 * compares `stored()` with `cardsOnServer()`. The variables `server`, `phone` and `account` are
 * shared: the server lives for the whole run, while the other two are set anew before each test.
 * Servers that fail, move or cut answers short are imitated by local proxies, which hand the other
 * requests to the real server through `passOn`, or by replaced prototype methods.
 */
import { type IncomingMessage, request as httpRequest, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { DataFormat } from '../../../../platform/crypto';
import { readVCards } from '../../../../platform/vcard/readVCards';
import { textOf } from '../../../../platform/vcard/VCard';
import { closeServers, serve, serveBytes } from '../../../../platform/http/test/servers';
import { SyncOrder } from '../../../constants/addressBooks';
import type { CardDavAccountForm, LocalContact } from '../../../types/contacts';
import { contactFunctions } from '../../backendDriver/functions/contacts';
import { openDataFolder } from '../../dataFolder';
import { certStore, dataBase } from '../../singletons';
import { cardOfContact } from '../exportContacts';
import { getContactPhoto } from '../getContactPhoto';
import { CadrDavAutoSynchronizer } from './CadrDavAutoSynchronizer';
import { CardDavBook, type ServerCard } from './CardDavBook';
import { CardDavServer } from './CardDavServer';
import { COLLEAGUE, PASSWORD, startRadicale, USER } from './radicale.fixture';

// Hoisted above the imports, so that a module that reads this variable while it loads already
// finds it. The test of a server that lists files ends its URL with the same marker.
vi.hoisted(() => vi.stubEnv('VITE_CARDDAV_FILE_LISTING_MARKER', '#files'));

let server: Awaited<ReturnType<typeof startRadicale>>;
/** The address book as another device of the user sees it. */
let phone: CardDavBook;
/**
 * Id of the account row made for the current test. `download` takes it as a default value, which
 * is evaluated at each call and so follows the change.
 */
let account: number;

/**
 * Reads `server.url` at each call, so it works only after `beforeAll`. The URL has no path, so
 * `open` skips the search for a typed address book. With `syncPeriod` 0 the account is due at
 * every automatic run.
 */
const anAccount = (change: Partial<CardDavAccountForm> = {}): CardDavAccountForm => ({
  name: 'Телефон',
  serverUrl: server.url,
  username: USER,
  password: PASSWORD,
  lastUpdate: 0,
  syncFailed: 0,
  syncOrder: SyncOrder.bothWays,
  syncPeriod: 0,
  copyHereNewLocalContacts: 0,
  ...change,
});

// Must finish before `beforeEach`, which needs both the database and the URL of the server.
beforeAll(async () => {
  await openDataFolder();
  server = await startRadicale();
});
// Proxies that the tests start with `serve` stay open until here, as no test closes its own.
afterAll(async () => {
  closeServers();
  await server.stop();
});
// Tests compare whole lists, so nothing may remain from the test before: the old account goes, a
// new one is stored, and the address book is emptied. Other address books on the server are not
// touched. Console errors are muted because many tests cause failures on purpose.
beforeEach(async () => {
  dataBase.run('DELETE FROM CardDavAccount');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  account = dataBase.saveCardDavAccount(anAccount());
  phone = await CardDavBook.open(anAccount());
  for (const card of await phone.list()) await phone.remove(card);
});

/**
 * The 8 bytes of the word are repeated up to 90,000 bytes, which gives 120,000 base64 characters
 * without padding: a value far longer than an ordinary line of a card.
 */
const PHOTO = Buffer.alloc(90_000, 'фото').toString('base64');
/**
 * Lines must already be in vCard syntax: nothing is escaped or folded here.
 */
const vCard = (...lines: string[]): string =>
  ['BEGIN:VCARD', 'VERSION:3.0', ...lines, 'END:VCARD'].join('\r\n');
/**
 * Creates a card as the other device would. Its URL also serves as its UID, so no two cards share
 * one. The cast holds only if the server has stored the card; for the states "changed" and "taken"
 * the result would be undefined. The returned ETag lets a test replace the card later.
 */
async function onPhone(name: string, ...lines: string[]): Promise<ServerCard> {
  const url = phone.newUrl();
  const sent = await phone.create(url, vCard(`UID:${url}`, `N:;${name};;;`, `FN:${name}`, ...lines));
  return (sent as { card: ServerCard }).card;
}
/**
 * Sees only the address book that `phone` has opened. Tests use this to prove that nothing was
 * written there while the account pointed to another one.
 */
const cardsOnServer = async (): Promise<ServerCard[]> =>
  phone.read((await phone.list()).map(({ url }) => url));
/** Sorted, because the server lists cards in no order. */
const stored = (): LocalContact[] =>
  dataBase.getAllCardDavContactsAsLdapContacts().sort((a, b) => (a.name ?? '').localeCompare(b.name ?? ''));
/**
 * A contact without a name sorts as an empty text, so its `undefined` comes first.
 */
const names = () => stored().map(({ name }) => name);

const download = (id = account) => contactFunctions.syncCardDavAccount(id);
/**
 * A contact with an id counts as an edit, one without as new. Resolves to the numeric id of the
 * local row, to which callers add ".cardDav" for the next edit.
 */
const save = async (contact: LocalContact, editMode = !!contact.id) =>
  (await contactFunctions.saveCardDavContact({ contact, addrBookId: account, editMode })).result!;
const remove = (...ids: (string | number)[]) => contactFunctions.deletecardDavContact(ids);

it('keeps both sides alike, and each side what only it knows', async () => {
  // The card has things that an edit in the window could easily lose: a phone tied to a label by
  // the group "item1", a second unit in ORG, a photo and a property of its own.
  const card = await onPhone(
    'Анна',
    'item1.TEL;TYPE=HOME:+7 495 1',
    'item1.X-ABLabel:Дача',
    'ORG:Завод;Продажи;Опт',
    `PHOTO;ENCODING=b;TYPE=JPEG:${PHOTO}`,
    'X-OWN:1',
  );
  // The doubled backslash leaves `\n` in the card as two characters, which is how vCard writes a
  // line break inside a value.
  await onPhone('Ольга', 'NOTE:первая\\nвторая');
  await download();
  expect(stored()).toMatchObject([
    {
      name: 'Анна',
      mobileNumber: [{ value: '+7 495 1' }],
      organization: 'Завод',
      organizationUnit: 'Продажи / Опт',
    },
    { name: 'Ольга' },
  ]);

  // The second edit needs the ETag that the first one has stored.
  const [{ id }] = stored() as [{ id: string }, LocalContact];
  // An edit returns the id of the same row. It sends only some fields; the given name is absent
  // here and must survive in N next to the new surname.
  expect(await save({ id: `${id}.cardDav`, surname: 'Петрова', cityNumber: '' })).toBe(Number(id));
  await save({ id: `${id}.cardDav`, note: 'важно', organizationUnit: 'Закупки' });
  const [changed] = await phone.read([card.url]);
  // Gives "group name text" for each line. Without a group the result starts with a space, hence
  // the leading space in most of the expected lines.
  const lines = readVCards(changed!.vCard)[0]!.map((one) => `${one.group ?? ''} ${one.name} ${textOf(one)}`);
  // The order of lines does not matter. The single new unit replaces both old ones, so ORG goes
  // from `Завод;Продажи;Опт` to `Завод;Закупки`.
  expect(lines).toEqual(
    expect.arrayContaining([
      ' N Петрова;Анна;;;',
      'item1 TEL +7 495 1',
      'item1 X-ABLABEL Дача',
      ' NOTE важно',
      ' ORG Завод;Закупки',
      ` PHOTO data:image/jpeg;base64,${PHOTO}`,
      ' X-OWN 1',
    ]),
  );
  // The edit must not add a phone line without a number. The real number is in the group "item1",
  // so it gives another text.
  expect(lines).not.toContain(' TEL ');
  // An exported file also has the fields that the window does not show.
  expect((await cardOfContact(`${id}.cardDav`)).map(textOf)).toContain(`data:image/jpeg;base64,${PHOTO}`);
  expect(getContactPhoto(`${id}.cardDav`)).toBe(`data:image/jpeg;base64,${PHOTO}`);
  // A field that vanishes from the card must also be cleared in the local row, not just skipped
  // because the card has no new value for it.
  await phone.replace({ ...changed!, vCard: changed!.vCard.replace(';Закупки', '') });
  await download();
  expect(stored()[0]).not.toHaveProperty('organizationUnit');

  // Contacts without a name are common, but the server rejects cards without one.
  const created = await save({ email: 'kate@x.ru', emailArr: [{ value: 'kate@x.ru' }] });
  // Removing the id makes `save` treat the data as new, although all other fields equal those of a
  // stored contact.
  const copy = await save({ ...stored().find((one) => one.id === String(created)), id: undefined });
  // Four cards: Анна, Ольга, the new contact and its copy. The set has two entries only if the
  // copy got an id of its own.
  expect([await cardsOnServer(), new Set([created, copy])].map((all) => [...all].length)).toEqual([4, 2]);
  // The last two ids belong to no contact and are passed over without an error, unlike the unknown
  // id 99 in a later test.
  expect(await remove(`${copy}.cardDav`, 'x.cardDav', '0.cardDav')).toEqual({ result: true });

  await phone.remove((await cardsOnServer()).find((one) => one.vCard.includes('Ольга'))!);
  await onPhone('Пётр');
  await download();
  expect(names()).toEqual([undefined, 'Анна', 'Пётр']);
  // A download that finds nothing new must leave every row as it was, ids included. Otherwise an
  // id held by the window would stop working.
  const before = stored();
  await download();
  expect(stored()).toEqual(before);
});

it('stores a new contact once, though the answer of the server was lost, and keeps its landline', async () => {
  // The form brings its own UID, and both saves use it. That is what lets the second save find the
  // card of the first instead of adding another.
  const contact = { UID: 'form-1', name: 'Анна', cityNumber: '+7 (495) 100-00-01', extension: '987' };
  const order = { addrBookId: account, editMode: false, isOwnId: true };
  await contactFunctions.saveCardDavContact({ contact, ...order });
  // The response was lost, so the contact is not stored here.
  dataBase.run('DELETE FROM CardDavContact');
  await contactFunctions.saveCardDavContact({ contact: { ...contact, title: 'Инженер' }, ...order });
  // One card with the title of the second save: the repeated save has updated the card.
  const [card, ...others] = await cardsOnServer();
  expect(others).toEqual([]);
  expect(card!.vCard).toContain('TITLE:Инженер');

  // Only the first "TEL" is replaced, so the mobile number gets a line of its own directly before
  // the landline. The position of a number therefore cannot tell which one is the landline.
  const mobile = 'TEL:+7 916 000-00-02\r\nTEL';
  await phone.replace({ ...card!, vCard: card!.vCard.replace('TEL', mobile) });
  await download();
  const { cityNumber, extension } = contact;
  expect(stored()).toMatchObject([{ cityNumber, extension, mobileNumber: [{ value: '+7 916 000-00-02' }] }]);
  const [changed] = await cardsOnServer();
  // In the pattern, `.` stops at the line break, so exactly the landline goes. Its extension must
  // go with it, since it would otherwise belong to no number.
  await phone.replace({ ...changed!, vCard: changed!.vCard.replace(/TEL:\+7 \(495.*\r\n/, '') });
  await download();
  expect(stored()[0]).not.toHaveProperty('extension');

  // A sync stores the card before `create` returns.
  vi.spyOn(CardDavBook.prototype, 'findNew').mockImplementationOnce(async () => {
    // Runs in the middle of `create`: the PUT is done, but the application has not yet stored its
    // row. Returning undefined makes `create` keep the URL that it used.
    await download();
    return undefined;
  });
  await contactFunctions.saveCardDavContact({
    contact: { ...contact, UID: 'form-2', name: 'Яна' },
    ...order,
  });
  // The download knew only the card, so the landline and its extension must still be filled in
  // from the form, and the number must not be counted as a mobile one.
  expect(stored()[1]).toMatchObject({ name: 'Яна', cityNumber, extension, mobileNumber: [] });
});

it('lets nobody overwrite or delete what was changed elsewhere meanwhile', async () => {
  const card = await onPhone('Анна');
  await onPhone('Ольга');
  await download();
  const [anna, olga] = stored().map(({ id }) => `${id}.cardDav`) as [string, string];
  // Changes the card behind the application's back, so the ETag in the local row is now out of
  // date.
  await phone.replace({ ...card, vCard: card.vCard.replace('FN:', 'NOTE:с телефона\r\nFN:') });
  const refusal = { title: 'Контакт изменён на сервере' };
  await expect(save({ id: anna, name: 'Аня' })).rejects.toMatchObject(refusal);
  // The refused save has refreshed the row from the server: the note from the phone is here, the
  // new name is not. The row now has the current ETag, so the same save succeeds at the second
  // try.
  expect(stored()[0]).toMatchObject({ name: 'Анна', note: 'с телефона' });
  await save({ id: anna, name: 'Аня' });
  // `[^]*` also matches line breaks. Both orders are allowed, because the order of lines in a card
  // means nothing.
  expect((await phone.read([card.url]))[0]!.vCard).toMatch(/NOTE:с телефона[^]*Аня|Аня[^]*NOTE:с телефона/);

  // Read again, because `replace` needs the ETag that the application's last save has produced.
  const [current] = await phone.read([card.url]);
  await phone.replace({ ...current!, vCard: current!.vCard.replaceAll('Аня', 'Анюта') });
  // One refusal does not stop the rest: the first contact is refused, the second deleted, and the
  // unknown 99 reported by its number.
  expect(await remove(anna, olga, 99)).toMatchObject({
    errorMsgs: [refusal, { text: expect.stringContaining('99') as string }],
  });
  expect(names()).toEqual(['Анюта']);
  // Works now, because the refusal has refreshed this row as well.
  expect(await remove(anna)).toEqual({ result: true });

  // The row is deleted: with 0, the window saves the whole form as a new contact.
  expect(await save({ id: '99.cardDav', title: 'Инженер' })).toBe(0);
  // If another device deletes a contact while the user is editing it, saving creates it again.
  const kate = await onPhone('Катя');
  // The row must exist here before the phone deletes the card, or there would be nothing to edit.
  await download();
  await phone.remove(kate);
  await save({ id: stored()[0]!.id, name: 'Катерина' });
  expect((await cardsOnServer()).map((one) => /FN:(.*)\r/.exec(one.vCard)![1])).toEqual(['Катерина']);

  // The same if the user saves it during a download that finds it deleted.
  await phone.remove((await cardsOnServer())[0]!);
  // This list is fetched after the deletion, so it lacks the card. The replaced `list` first lets
  // the user save, which creates the card again, and then returns the outdated list. The download
  // must not delete the row on the word of that list.
  const book = await CardDavBook.open(anAccount());
  const listed = await book.list();
  vi.spyOn(CardDavBook.prototype, 'list').mockImplementationOnce(async () => {
    await save({ id: stored()[0]!.id, name: 'Екатерина' });
    return listed;
  });
  await download();
  expect(names()).toEqual(['Екатерина']);
});

it('keeps a certificate whose server is silent, and asks for it again next time', async () => {
  const certificateOf = (CN: string) =>
    certStore.certificateRequest({
      certificateRequests: { '2_5_4_3': CN },
      CRKeyParametres: { digitalSignature: true, containerName: CN },
      selfSigned: true,
    });
  const [first, second] = ['Первый', 'Второй'].map(certificateOf);
  // Decides what the certificate server sends: the current certificate, or status 503 when
  // undefined.
  let answer = first;
  const host = await serve((_, response) => {
    if (answer) response.end(Buffer.from(answer.export(DataFormat.DER)));
    else response.writeHead(503).end();
  });
  const hashes = () => stored().map(({ certificates }) => certificates?.map(({ hash }) => hash));
  // The card holds only a link, so the download has to fetch the certificate itself from `host`.
  const card = await onPhone('Анна', `KEY:${host}/anna.cer`);
  await download();
  expect(hashes()).toEqual([[first!.thumbprint]]);

  answer = undefined;
  // The card changes while the link is dead. The download must take the new note and yet keep the
  // certificate that it had before.
  const changed = await phone.replace({ ...card, vCard: card.vCard.replace('FN:', 'NOTE:новая\r\nFN:') });
  expect(changed.state).toBe('stored');
  await download();
  expect([hashes(), stored()[0]!.note]).toEqual([[[first!.thumbprint]], 'новая']);
  // Saving still sends the ETag that the server knows.
  await save({ id: stored()[0]!.id, title: 'Инженер' });

  // The link is followed again although its text is the same, and the new certificate takes the
  // place of the old one.
  answer = second;
  await download();
  expect(hashes()).toEqual([[second!.thumbprint]]);
});

it('sends nothing from an account that only downloads, and never deletes an address book', async () => {
  await onPhone('Анна');
  // From here on the account may only receive. Saving rejects, for an edit as for a new contact,
  // while `remove` reports the refusal in its result.
  dataBase.modifyCardDavAccount({ id: account, syncOrder: SyncOrder.downLoad });
  await download();
  const [{ id }] = stored() as [LocalContact];
  await expect(save({ id, name: 'Аня' })).rejects.toMatchObject({
    text: expect.stringContaining('только') as string,
  });
  await expect(save({ name: 'Новая' })).rejects.toMatchObject({
    title: 'Ошибка изменения контактов cardDav',
  });
  expect(await remove(id!)).toHaveProperty('errorMsgs');
  expect(names(), 'the next download would bring her back').toEqual(['Анна']);
  dataBase.modifyCardDavAccount({ id: account, syncOrder: SyncOrder.bothWays });
  // Written straight into the database, so this contact has no card on the server. A download must
  // not take it for one that was deleted there.
  const local = { cdAccountId: account, url: '', eTag: '', vCard: vCard('FN:Здесь'), name: 'Здесь' } as never;
  dataBase.saveCardDavContacInfo(local);
  await download();
  expect(names()).toEqual(['Анна', 'Здесь']);
  // The contact exists only here, so deleting it must leave the server alone: the card of Анна is
  // still there.
  await remove(stored()[1]!.id!);
  expect(await cardsOnServer()).toHaveLength(1);

  // An account that only uploads refuses to download, and the message names the account.
  dataBase.modifyCardDavAccount({ id: account, syncOrder: SyncOrder.upLoad });
  await expect(download()).rejects.toMatchObject({ text: expect.stringContaining('Телефон') as string });
});

it('goes on with the address book that it knows when another one comes first', async () => {
  await onPhone('Анна');
  await download();
  await server.makeBook('a-new-one');
  // The server lists address books in no order, so sort them.
  const { findBooks } = CardDavServer.prototype;
  // Taken from the prototype before it is replaced, so that the replacement can still call the
  // real method.
  const listing = vi.spyOn(CardDavServer.prototype, 'findBooks').mockImplementation(async function (
    this: CardDavServer,
  ) {
    // Sorting puts "a-new-one" before the address book in use. Taking simply the first would now
    // be wrong; `open` has to recognize the known one among `used`.
    return (await findBooks.call(this)).sort();
  });
  await download();
  expect(names()).toEqual(['Анна']);
  // The same with another host name of the server.
  dataBase.modifyCardDavAccount({ id: account, serverUrl: server.url.replace('127.0.0.1', 'localhost') });
  // The stored URLs still have the former host name. `open` compares only paths, so it finds the
  // same address book.
  await download();
  expect(names()).toEqual(['Анна']);
  listing.mockRestore();

  // If the user types the URL of the other address book, that one is used.
  for (const end of ['', '/']) {
    dataBase.modifyCardDavAccount({ id: account, serverUrl: `${server.url}/${USER}/a-new-one${end}` });
    await save({ name: `Борис${end}` });
    await download();
    expect(names()).toContain(`Борис${end}`);
    // Still the one card of Анна: the new contact has not gone to the former address book.
    expect(await cardsOnServer()).toHaveLength(1);
  }
  // Both spellings, with and without the final slash, lead to the same address book, so the second
  // contact joins the first. Анна is gone, as she is not in it.
  expect(names()).toEqual(['Борис', 'Борис/']);
});

it('works with the address book of a colleague that an account names, and with no other after its end', async () => {
  await onPhone('Анна');
  await server.makeBook('clients', COLLEAGUE);
  dataBase.modifyCardDavAccount({ id: account, serverUrl: `${server.url}/${COLLEAGUE}/clients` });
  await save({ name: 'Заказчик' });
  await download();
  expect(names()).toEqual(['Заказчик']);
  // This is the user's own address book, which the contact for the colleague's must not reach.
  expect(await cardsOnServer()).toHaveLength(1);

  await server.removeBook('clients', COLLEAGUE);
  // The typed address book was used before and is now missing. `open` then throws instead of
  // falling back to the first one, which would replace all contacts of the account with other
  // people's.
  await expect(download()).rejects.toMatchObject({ text: expect.stringContaining('не найдена') as string });
  expect(names()).toEqual(['Заказчик']);
});

it('takes no other book for one that is busy, nor the page of a firewall for what it has asked for', async () => {
  await server.makeBook('sales', COLLEAGUE);
  // Status per HTTP method for requests to the address book "sales"; a method without an entry
  // goes through. A 200 with a web page stands for a firewall that seems to agree.
  const blocked = { PROPFIND: 503, PUT: 200 } as Record<string, number | undefined>;
  let isDown = true;
  const serverUrl = await serve((request, response) => {
    const status = isDown ? 503 : request.url!.includes('sales') ? blocked[request.method!] : undefined;
    return status
      ? response.writeHead(status).end('<html>Запрос отклонён</html>')
      : passOn(request, response);
  });
  dataBase.modifyCardDavAccount({ id: account, serverUrl: `${serverUrl}/${COLLEAGUE}/sales/` });
  const saving = () => save({ name: 'Покупатель' });
  // Assigns the outer variable that the proxy reads. First the whole server is busy, then only
  // listing "sales" is. Both times the save must fail with 503 and not choose another address
  // book.
  for (isDown of [true, false])
    await expect(saving()).rejects.toMatchObject({ text: expect.stringContaining('503') as string });
  delete blocked.PROPFIND;
  // The PUT gets status 200 without an ETag, so `send` reads the card back. It finds none, sees
  // that the answer is a web page, and throws.
  await expect(saving()).rejects.toMatchObject({ text: expect.stringContaining('не принимает') as string });
  expect(names()).toEqual([]);
  delete blocked.PUT;
  const id = `${await saving()}.cardDav`;
  // Now the card exists. After the blocked PUT it still has the ETag sent in `If-Match`, and after
  // the blocked DELETE it can still be read, so both calls must fail and the local row must stay.
  Object.assign(blocked, { PUT: 200, DELETE: 200 });
  await expect(save({ id, name: 'Продавец' })).rejects.toMatchObject({ title: expect.any(String) as string });
  expect(await remove(id)).toMatchObject({ errorMsgs: [{}] });
  expect(names()).toEqual(['Покупатель']);
  // None of the attempts has fallen back to the user's own address book.
  expect(await cardsOnServer()).toEqual([]);
});

// Each pair is a text in the stored URLs and its replacement: the first turns the escapes to lower
// case, the last occurs in no URL and changes nothing. Without a first text, `server.url` is
// replaced, which leaves just the path.
it.each([
  ['%D0%B0', '%d0%b0'],
  ['', ''],
  ['nothing', 'nothing'],
])('knows contacts of earlier versions, who spelled addresses as servers do (%s %s)', async (now, then) => {
  await onPhone('Анна', 'TITLE:Инженер');
  await download();
  const before = stored()[0]!;
  for (const table of ['CardDavContact', 'CardDavAddressBook'])
    dataBase.run(`UPDATE ${table} SET url = replace(url, ?, ?)`, now || server.url, then);
  // Earlier versions did not read all fields of a card.
  const older = { organizationUnit: 'Цех 5', isInTheBasket: 1 };
  dataBase.run(
    `UPDATE CardDavContact SET organizationUnit = @organizationUnit, isInTheBasket = @isInTheBasket,
       certificates = NULL, title = NULL`,
    older,
  );
  // With a second address book on the server, the account must recognize its own by the URL in the
  // old spelling.
  await server.makeBook('a-newer-one');
  await download();
  // The title and the certificates were cleared but come back from the card, although the card has
  // not changed. The unit and the basket mark, which the card does not have, must survive.
  expect(stored()).toEqual([{ ...before, ...older }]);
  await server.removeBook('a-newer-one');
});

it('keeps certificates and units in the card of a contact that an earlier version has stored otherwise', async () => {
  const [first, second] = ['Прежний', 'Новый'].map((CN) => {
    const parameters = { digitalSignature: true, containerName: CN };
    return certStore.certificateRequest({
      certificateRequests: { '2_5_4_3': CN },
      CRKeyParametres: parameters,
      selfSigned: true,
    });
  });
  const text = (one = first!) => Buffer.from(one.export(DataFormat.DER)).toString('base64');
  await onPhone('Анна', `KEY;ENCODING=b:${text()}`, 'ORG:Завод;Продажи');
  await download();
  // Imitates an old row: the certificate was not read, the URL has no host, and the unit still
  // stands inside the organization.
  dataBase.run(
    `UPDATE CardDavContact SET certificates = NULL, url = replace(url, ?, ''), organization = 'Завод;Продажи',
       organizationUnit = NULL`,
    server.url,
  );
  const [{ id }] = stored() as [{ id: string }];
  const added = { hash: second!.thumbprint, x509: text(second), category: 'CONTACTS' };
  // Save before the first download.
  await save({ id: `${id}.cardDav`, title: 'Инженер', certificates: [added] as never });
  await download();
  const hashes = () => stored().map(({ certificates }) => certificates!.map(({ hash }) => hash).sort());
  expect(hashes()).toEqual([[first!.thumbprint, second!.thumbprint].sort()]);
  expect(stored()).toMatchObject([{ organization: 'Завод', organizationUnit: 'Продажи' }]);
  // The same form means something else now: the row lists both certificates, so leaving the first
  // one out deletes it.
  await save({ id: `${id}.cardDav`, certificates: [added] as never });
  await download();
  expect(hashes()).toEqual([[second!.thumbprint]]);

  // The same with a certificate that the card only links to.
  const host = await serve((_, response) => response.end(Buffer.from(first!.export(DataFormat.DER))));
  await onPhone('Ольга', `KEY:${host}/olga.cer`);
  await download();
  dataBase.run('UPDATE CardDavContact SET certificates = NULL');
  const { id: olga } = stored()[1]!;
  // Two processes of an earlier version could store the same card twice.
  const storeTwice = () =>
    dataBase.run(
      `INSERT INTO CardDavContact (cdAccountId, url, name, isInTheBasket)
         SELECT cdAccountId, url, name, 0 FROM CardDavContact`,
    );
  // Doubles every row. The edit then goes to just one of two rows with the same URL, and the
  // download must merge each pair without losing the certificate.
  storeTwice();
  await save({ id: olga, title: 'Инженер' });
  await download();
  expect(names()).toEqual(['Анна', 'Ольга']);
  expect(hashes()[1]).toEqual([first!.thumbprint]);
  // One of the two rows is in the basket.
  dataBase.run('UPDATE CardDavContact SET isInTheBasket = 1');
  // Each pair now has one row in the basket and one outside. The contact stays outside, so a stale
  // duplicate cannot hide it.
  storeTwice();
  await download();
  expect(stored()).toMatchObject(['Анна', 'Ольга'].map((name) => ({ name, isInTheBasket: 0 })));
});

it.each([true, false])(
  'changes a new contact where its server has put it, told or not: %s',
  async (isTold) => {
    const serverUrl = await serve((request, response) => {
      // Only the first PUT is diverted. Later ones already go to own.vcf if the application has
      // learned the URL.
      const isNew = request.method === 'PUT' && !request.url!.endsWith('/own.vcf');
      if (!isNew) return passOn(request, response);
      // Replaces the last part of the path, so the card lands in the same address book under a
      // name that the application did not choose.
      request.url = request.url!.replace(/[^/]+$/, 'own.vcf');
      // With this header, `placeIn` learns the URL from the answer. Without it, `findNew` has to
      // search by UID.
      if (isTold) response.setHeader('location', request.url);
      return passOn(request, response);
    });
    dataBase.modifyCardDavAccount({ id: account, serverUrl });
    const id = `${await save({ name: 'Анна' })}.cardDav`;
    // With the wrong URL, this edit would not reach the card, and the single card checked below
    // would lack the title.
    await save({ id, title: 'Инженер' });
    expect(await cardsOnServer()).toMatchObject([{ vCard: expect.stringContaining('Инженер') as string }]);
    expect(await remove(id)).toEqual({ result: true });
    expect(await cardsOnServer()).toEqual([]);
  },
);

it('goes on with the contacts of a server that has moved, and keeps what only this computer knows of them', async () => {
  await save({ name: 'Анна', cityNumber: '+7 (495) 100-00-01', extension: '987' });
  await onPhone('Ольга');
  await download();
  dataBase.cardDavContactsChangeBasketState([{ ...stored()[1]!, isInTheBasket: true }]);
  const before = stored();
  // After this no stored URL matches a listed one. The download has to recognize the contacts by
  // their cards, and keep their ids, the extension and the basket mark.
  dataBase.run(`UPDATE CardDavContact SET url = replace(url, '/book/', '/earlier/')`);
  await download();
  expect(stored()).toEqual(before);
  // An account that only uploads never downloads the new URLs.
  const serverUrl = server.url.replace('127.0.0.1', 'localhost');
  // The rows still name the former host. `whole` keeps only the path of such a URL, so editing and
  // deleting reach the card under the new host.
  dataBase.modifyCardDavAccount({ id: account, serverUrl, syncOrder: SyncOrder.upLoad });
  await save({ id: before[0]!.id, title: 'Инженер' });
  expect(await remove(before[1]!.id!)).toEqual({ result: true });
  expect(await cardsOnServer()).toMatchObject([{ vCard: expect.stringContaining('Инженер') as string }]);
});

it('gives nobody what belongs to another with the same identifier, or with the same address on another server', async () => {
  const { query } = CardDavServer.prototype;
  // Both are read by the replaced `query` at each call: `order` is the direction of the sorting,
  // `olga` the name given in the place of Ольга.
  let [order, olga] = [1, 'Ольга'];
  // All cards have the same UID and the same ETag.
  const asking = vi.spyOn(CardDavServer.prototype, 'query').mockImplementation(async function (
    this: CardDavServer,
    ...question
  ) {
    const found = (await query.apply(this, question)).map(({ href, props }) => {
      // A plain list has no card texts, so `name` is undefined there and no text is made up. Only
      // the identifiers are made equal.
      const [, name] = /FN:(.*)/.exec(String(props?.addressData)) ?? [];
      const addressData = name && vCard('UID:same', `N:;${name.trim() === 'Ольга' ? olga : name.trim()};;;`);
      return { href, props: { ...props, getetag: '"1"', addressData } };
    });
    return found.sort((a, b) => order * (a.props.addressData ?? '').localeCompare(b.props.addressData ?? ''));
  });
  for (const name of ['Анна', 'Ольга']) await onPhone(name);
  await download();
  // Marks each row with the name of its owner and makes its URL useless, so neither UID, ETag nor
  // URL tells the two apart.
  dataBase.run(
    `UPDATE CardDavContact SET organizationUnit = name, url = replace(url, '/book/', '/earlier/')`,
  );
  order = -1;
  await download();
  // Losing the mark is accepted, having another person's is not. The reversed order reveals a
  // match that was made merely by position.
  expect(stored().filter((one) => one.organizationUnit && one.organizationUnit !== one.name)).toEqual([]);

  // Another host has a different person at the same path, with the same UID and ETag. An equal
  // ETag must not spare the download of the text here.
  olga = 'Пётр';
  dataBase.modifyCardDavAccount({ id: account, serverUrl: server.url.replace('127.0.0.1', 'localhost') });
  await download();
  expect(names()).toEqual(['Анна', 'Пётр']);
  asking.mockRestore();
});

/**
 * Hands a request to the real server and streams the answer back. It reads `request.url` when
 * called, so a proxy may change the URL first.
 */
const passOn = (request: IncomingMessage, response: ServerResponse) => {
  const { method, headers, url } = request;
  return request.pipe(
    httpRequest(server.url + url, { method, headers }, (reply) =>
      reply.pipe(response.writeHead(reply.statusCode!, reply.headers)),
    ),
  );
};

/** The same server, but `answer` may replace its responses. */
const serverWith = (answer: (request: IncomingMessage) => Promise<string | undefined> | undefined) =>
  serve(async (request, response) => {
    // An `answer` that returns undefined must not have read the request, because `passOn` still
    // has to stream its body. Any text, even an empty one, is sent with status 207.
    const other = await answer(request);
    if (other !== undefined) return response.writeHead(207, { 'content-type': 'text/xml' }).end(other);
    return passOn(request, response);
  });

it('opens the address book that is typed as the server spells its address, also after it has moved', async () => {
  await server.makeBook('book', COLLEAGUE);
  const serverUrl = await serverWith(async (request) => {
    const { method, url, headers } = request;
    if (!url!.startsWith('/earlier/')) return undefined;
    // The real server answers with its own paths, without "/earlier/", as after a move. The body
    // is consumed here, which is fine because a text is returned.
    const reply = await fetch(server.url + url!.replace('/earlier/', '/'), {
      method,
      headers: { authorization: headers.authorization!, depth: String(headers.depth) },
      body: await text(request),
    });
    return reply.text();
  });
  for (const user of [USER, COLLEAGUE]) {
    const book = await CardDavBook.open(anAccount({ serverUrl: `${serverUrl}/earlier/${user}/book` }));
    // The result has the path from the answer, escaped and with a final slash, not the typed one.
    // The host remains that of the proxy.
    expect(book.url).toBe(encodeURI(`${serverUrl}/${user}/book/`));
  }
});

it('takes neither contacts nor a failure from a server that the user has left while it was still answering', async () => {
  await onPhone('Анна');
  await server.makeBook('another');
  let isAsked = false;
  let isBroken = false;
  let release = (): void => {};
  const slow = await serve(async (request, response) => {
    if (request.method === 'REPORT') {
      isAsked = true;
      // Holds the answer back until the test calls `release`, so that the account can change in
      // between.
      await new Promise<void>((resolve) => (release = resolve));
      if (isBroken) return response.writeHead(500).end();
    }
    return passOn(request, response);
  });
  // The late answer first brings contacts, then, in the second round, an error 500.
  for (isBroken of [false, true]) {
    dataBase.modifyCardDavAccount({ id: account, serverUrl: slow });
    isAsked = false;
    const first = download();
    // The address may change only once the old server has been asked for the cards. `isAsked` is
    // reset in each round, or the second would not wait.
    await vi.waitFor(() => expect(isAsked).toBe(true));
    dataBase.modifyCardDavAccount({ id: account, serverUrl: `${server.url}/${USER}/another/` });
    await save({ name: 'Борис' });
    await download();
    release();
    // Must resolve in both rounds, and the late error must not mark the account as failed, since
    // it now uses another address book.
    await first;
    expect(dataBase.getCardDavAccount(account).syncFailed).toBe(0);
  }
  // One contact from each round, and no Анна, whom only the former server has.
  expect(names()).toEqual(['Борис', 'Борис']);
});

it('loses no contact to a list that was cut off on its way', async () => {
  for (const name of ['Анна', 'Ольга']) await onPhone(name);
  await download();
  const { pathname } = new URL(phone.url);
  const serverUrl = await serverWith(async ({ method, url, headers }) => {
    // Only the list of cards is cut; finding the address book still works.
    if (method !== 'PROPFIND' || url !== pathname || headers.depth !== '1') return undefined;
    const body = '<propfind xmlns="DAV:"><prop><getetag/></prop></propfind>';
    const login = { authorization: headers.authorization!, depth: '1' };
    const whole = await (await fetch(phone.url, { method, headers: login, body })).text();
    // Drops the last entry together with the closing tag. What remains still looks like a list
    // with one card fewer, and only the missing end tells `isCutOff` that it is incomplete.
    return whole.slice(0, whole.lastIndexOf('<response>'));
  });
  dataBase.modifyCardDavAccount({ id: account, serverUrl });
  await expect(download()).rejects.toMatchObject({
    text: expect.stringContaining('неполный ответ') as string,
  });
  expect(names()).toEqual(['Анна', 'Ольга']);
});

it('deletes contacts side by side, and asks again where that is too much for their server', async () => {
  let [open, most] = [0, 0];
  const serverUrl = await serve((request, response) => {
    if (request.method === 'DELETE') {
      // While three deletions are open, a fourth gets 503, and `remove` repeats it after its
      // pauses.
      if (open === 3) return response.writeHead(503).end();
      most = Math.max(most, ++open);
      response.once('close', () => open--);
    }
    return passOn(request, response);
  });
  dataBase.modifyCardDavAccount({ id: account, serverUrl });
  for (let number = 0; number < 12; number++) await onPhone(`Клиент ${number}`);
  await download();
  expect(await remove(...stored().map(({ id }) => `${id}.cardDav`))).toEqual({ result: true });
  // The highest count of open deletions is exactly 3: they do run in parallel and reach the limit,
  // and all 12 contacts are still deleted in the end.
  expect([most, stored(), await phone.list()]).toEqual([3, [], []]);

  // Equal errors of several contacts are reported once.
  for (const name of ['Анна', 'Ольга']) await onPhone(name);
  await download();
  dataBase.modifyCardDavAccount({ id: account, syncOrder: SyncOrder.downLoad });
  expect((await remove(...stored().map(({ id }) => `${id}.cardDav`))).errorMsgs).toHaveLength(1);
});

it.each([
  ['is not allowed', '<response><href>/%D0%B0/book/</href><status>HTTP/1.1 403 No</status></response>'],
  ['is missing', ''],
])('takes a list that %s for a failure, not for an empty address book', async (_, content) => {
  await onPhone('Анна');
  await download();
  // In the first case `query` drops the refused entry, in the second there is none. Either way
  // `list` gets no cards and no entry for the address book itself, and so throws.
  const serverUrl = await serverWith(async ({ method, url }) =>
    method === 'PROPFIND' && url!.endsWith('/book/')
      ? `<multistatus xmlns="DAV:">${content}</multistatus>`
      : undefined,
  );
  dataBase.modifyCardDavAccount({ id: account, serverUrl });
  await expect(download()).rejects.toMatchObject({
    text: expect.stringContaining('не даёт списка') as string,
  });
  expect(names()).toEqual(['Анна']);
});

it('puts a new card in the place of one that a server does not let change', async () => {
  await onPhone('Анна', 'NOTE:старая');
  const serverUrl = await serverWith(async ({ url }) => {
    if (!url!.endsWith('?op=ls')) return undefined;
    // Cuts the URL of the address book off, so `…/book/x.vcf` becomes `x.vcf`, the form in which
    // such a server names its files.
    const list = (await phone.list()).map((card) => ({ fileName: card.url.slice(phone.url.length) }));
    return JSON.stringify({ list });
  });
  dataBase.modifyCardDavAccount({ id: account, serverUrl: `${serverUrl}#files` });
  await download();
  const [{ id }] = stored() as [LocalContact];
  const [old] = await cardsOnServer();
  await save({ id, name: 'Аня' });
  const [card, ...more] = await cardsOnServer();
  // One card under a new URL: the changed card was created and the old one deleted, as this kind
  // of server cannot replace a card.
  expect([more, card!.url === old!.url, card!.vCard.includes('Аня')]).toEqual([[], false, true]);
  await download();
  // The local row follows the card to its new URL, keeping its id and the note that the user did
  // not touch.
  expect(stored()).toMatchObject([{ id, name: 'Аня', note: 'старая' }]);
});

it('loses no contact to a server that refuses, is silent or points elsewhere, nor holds others up', async () => {
  await onPhone('Анна');
  await download();
  // Everything that reaches the foreign server, with its login header, to show that no password
  // was sent there.
  const heard: string[] = [];
  const stranger = await serve((request, response) => {
    heard.push(`${request.method} ${request.headers.authorization}`);
    response.writeHead(401).end();
  });
  const pointing = await serve((_, response) =>
    response.writeHead(301, { location: `${stranger}/dav/` }).end(),
  );
  let connections = 0;
  const silent = await serveBytes(() => connections++);
  const good = dataBase.saveCardDavAccount(anAccount({ name: 'Вторая' }));
  const job = new CadrDavAutoSynchronizer();
  await job.Shutdown();
  // Changes the account, expects the download to fail with this text, and checks that the contact
  // is still stored. Changes add up from call to call, so the wrong password has to be put right
  // again later.
  const failsWith = async (change: Partial<CardDavAccountForm>, text: string) => {
    dataBase.modifyCardDavAccount({ id: account, ...change });
    await expect(download()).rejects.toMatchObject({ text: expect.stringContaining(text) as string });
    expect(stored().filter(({ adressBookId }) => adressBookId === String(account))).toHaveLength(1);
  };
  await failsWith({ password: 'нет' }, 'не принимает имя пользователя или пароль');
  // The results keep the order of the accounts. The first fails, and the second is downloaded all
  // the same.
  const results = await job.syncAllCardDavAddresBooks();
  expect(results).toMatchObject([
    { error: { text: expect.any(String) as string } },
    { changedAddressBooks: [good] },
  ]);
  // The same account fails again, so it is already in `failing` and the result has no `error`: the
  // user is not told twice.
  expect((await job.syncAllCardDavAddresBooks())[0]).toEqual({ status: false, changedAddressBooks: [] });
  // The time is set only after success, so a failed account still counts as never downloaded.
  expect(dataBase.getLastUpdateTime(account)).toBe(0);
  expect(dataBase.getLastUpdateTime(good)).toBeGreaterThan(0);
  // The account is deleted while its download is running, which must end without an error.
  const given = download(good);
  dataBase.deleteCardDavAccount(good);
  await given;

  await failsWith({ serverUrl: pointing, password: PASSWORD }, `направляет на ${stranger}`);
  // `fetch` compares the address before it sends anything, so the redirect has brought no request
  // to the other server.
  expect(heard).toEqual([]);
  await failsWith({ serverUrl: 'http://127.0.0.1:1' }, 'не принимает соединения');
  await failsWith({ serverUrl: stranger }, 'не принимает имя');
  // The server is asked only once, although `createAccount` tries several URLs.
  const patient = new CardDavServer(anAccount({ serverUrl: silent }), { connectMs: 100, silenceMs: 100 });
  await expect(patient.findBooks()).rejects.toThrow('не отвечает');
  // The first timeout is remembered as `failure`, and later calls of `fetch` throw it without
  // connecting.
  expect(connections).toBe(1);
});
