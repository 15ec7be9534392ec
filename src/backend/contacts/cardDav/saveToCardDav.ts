import { property, propertiesOf, textOf, type VCard } from '../../../../platform/vcard/VCard';
import { readVCards } from '../../../../platform/vcard/readVCards';
import { writeVCard } from '../../../../platform/vcard/writeVCard';
import { SyncOrder } from '../../../constants/addressBooks';
import { certificateFinder, withoutCertificates } from '../../../shared/certificates/certificateLists';
import { contactRowId } from '../../../shared/contacts/contactIds';
import { uuidv4 } from '../../../shared/uuidv4';
import type { CardDavAccount, LocalContact } from '../../../types/contacts';
import type { ErrorMsg } from '../../../types/errors';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { failure } from '../../failure';
import { dataBase } from '../../singletons';
import { certificateIn, fetchedCertificates } from '../cards/readCertificates';
import { cardOf } from '../cards/localContactsTovCard';
import { LdapContactToAddCardDavContactInfo } from '../cards/LdapContactToAddCardDavContactInfo';
import { mergeUnsupportedFieldsFromOldCardToNewCard } from '../cards/mergeCards';
import type { CardDavBook, ServerCard } from './CardDavBook';
import { openAccount, storeCards } from './synchronizeFromCardDav';

/**
 * Gives the number of the new contact's row. `isOwnId` tells that its identifier was made for the form that saves it: when the
 * server's answer was lost, the card is there already, and saving once more changes that one.
 */
export async function saveNewContactToCardDav(
  account: CardDavAccount,
  contact: LocalContact,
  isOwnId = false,
): Promise<number> {
  expectWritable(account);
  const person = { ...contact, UID: contact.UID || uuidv4() };
  const book = await openAccount(account);
  const card = await (isOwnId ? createOwn(book, person) : create(book, cardOf(person)));
  const info = LdapContactToAddCardDavContactInfo({ ...card, cdAccountId: account.id }, person);
  // A download at the same moment may have stored it already, without what no card tells.
  const known = dataBase.getCardDavMarks(account.id).find(({ url }) => url === card.url);
  return known ? dataBase.updateCardDavContacInfo(known.id, info) : dataBase.saveCardDavContacInfo(info);
}

async function createOwn(book: CardDavBook, person: LocalContact): Promise<ServerCard> {
  const [url, vCard] = [book.newUrl(person.UID!), textFor(cardOf(person))];
  const sent = await book.create(url, vCard);
  if (sent.state === 'stored') return sent.card;
  const there = await book.findNew(url, vCard);
  const again = there && (await book.replace({ ...there, vCard }));
  if (again?.state === 'stored') return again.card;
  throw new Error('Ошибка сохранения контакта на сервер');
}

/** What the record does not name stays as it is. Gives the number of the row, 0 when it has gone meanwhile. */
export async function updateContactToCardDav(
  account: CardDavAccount,
  contact: LocalContact,
): Promise<number> {
  const id = contactRowId(contact.id ?? '');
  const before = dataBase.getCardDavContactAsLdapContact(id);
  if (!before) throw new Error('Идентификатор контакта не указан.');
  expectWritable(account);
  const { url, eTag, vCard, isUnfinished } = dataBase.getCardDavContact(id);
  const edited: LocalContact = { ...before, ...contact };
  const [old = []] = vCard ? readVCards(vCard) : [];
  // Certificates that the card names by address stay there as addresses: a copy would outlive a renewed certificate.
  const fetched = fetchedCertificates(old, before.certificates);
  const certificates = withoutCertificates(edited.certificates ?? [], fetched);
  // A birthday without a year can't be shown by the contact: the user has not taken it out.
  const isBirthdayOut = before.birthday && !edited.birthday;
  // Nor has he taken out certificates that an earlier version has not shown.
  const unseen = unseenCertificates(old, before);
  const merged = [
    ...mergeUnsupportedFieldsFromOldCardToNewCard(
      cardOf({ ...edited, certificates }),
      old.filter((one) => !unseen.includes(one) && !(isBirthdayOut && one.name === 'BDAY')),
    ),
    ...unseen,
  ];

  const book = await openAccount(account);
  const stored = { url, eTag: eTag ?? '', vCard: vCard ?? '' };
  const card = !url
    ? await create(book, merged)
    : book.isFileListing
      ? await putInPlaceOf(stored, [...cardOf(edited), ...unseen], { account, book })
      : await replace(stored, merged, { account, book });
  const info = { ...card, cdAccountId: account.id };
  const changed = LdapContactToAddCardDavContactInfo(info, edited);
  return dataBase.updateCardDavContacInfo(id, {
    ...changed,
    isUnfinished: isUnfinished || unseen.length > 0,
  });
}

function unseenCertificates(card: VCard, { certificates }: LocalContact): VCard {
  const isShown = certificateFinder(certificates ?? []);
  return propertiesOf(card, 'KEY').filter((key) => {
    const hash = certificateIn(key)?.thumbprint;
    return hash !== undefined && !isShown({ hash });
  });
}

/** A failure leaves the contact where it is, on the server and here. */
export async function deleteCardDavContact(
  id: number,
  open: typeof openAccount = openAccount,
): Promise<void> {
  const { url, eTag, cdAccountId } = dataBase.getCardDavContact(id);
  const account = dataBase.getCardDavAccount(cdAccountId!);
  if (url) {
    // The next download would bring the contact back, with whatever certificates the server still has.
    expectWritable(account);
    const book = await open(account);
    if (!(await book.remove({ url, eTag: eTag ?? '' }))) throw await giveWay(url, { account, book });
  }
  dataBase.deletCardDavContactsById(id);
}

function expectWritable({ name, syncOrder }: CardDavAccount): void {
  if (syncOrder === SyncOrder.downLoad)
    throw new Error(`Аккаунт ${name} настроен только на получение контактов: изменить их в нём нельзя`);
}

interface Place {
  readonly account: CardDavAccount;
  readonly book: CardDavBook;
}

/** Servers refuse a card without a name, and phones show an empty number as one more. */
function textFor(card: VCard): string {
  const filled = card.filter((one) => one.name !== 'TEL' || textOf(one).trim() !== '');
  if (propertiesOf(card, 'FN').length > 0) return writeVCard(filled);
  const [name] = ['EMAIL', 'ORG', 'TEL'].flatMap((key) => propertiesOf(filled, key).map(textOf));
  return writeVCard([...filled, property('FN', name?.replace(/@.*/s, '') || 'Без имени')]);
}

async function create(book: CardDavBook, card: VCard): Promise<ServerCard> {
  let sent = await book.create(book.newUrl(), textFor(card));
  if (sent.state === 'taken') {
    // The contact was copied from one that is there: this is another one from now on.
    const others = card.filter(({ name }) => name !== 'UID');
    sent = await book.create(book.newUrl(), textFor([property('UID', uuidv4()), ...others]));
  }
  if (sent.state !== 'stored') throw new Error('Ошибка сохранения контакта на сервер');
  return sent.card;
}

async function replace(stored: ServerCard, card: VCard, place: Place): Promise<ServerCard> {
  const { book } = place;
  const sent = await book.replace({ ...stored, vCard: textFor(card) });
  if (sent.state === 'stored') return sent.card;
  if (sent.state === 'taken') throw new Error('Ошибка обновления контакта на сервере');
  // Somebody has deleted what the user is working on: it is wanted after all.
  if ((await book.read([stored.url])).length === 0) return create(book, card);
  throw await giveWay(stored.url, place);
}

/** Where a card cannot be changed, a new one takes its place. The old one goes last, if the server allows both. */
async function putInPlaceOf(stored: ServerCard, card: VCard, place: Place): Promise<ServerCard> {
  const { book } = place;
  const sent = await book.create(book.newUrl(), textFor(card));
  const isRemoved = await book.remove(stored);
  if (sent.state === 'stored') return sent.card;
  if (!isRemoved) throw await giveWay(stored.url, place);
  try {
    const again = await book.create(book.newUrl(), textFor(card));
    if (again.state === 'stored') return again.card;
    throw new Error(again.state);
  } catch (cause) {
    await book.create(stored.url, stored.vCard);
    const step = 'сохранение изменённого контакта после удаления старого';
    throw new Error(`Ошибка при обновлении контакта на сервере (${step})`, { cause });
  }
}

/** The card has been changed elsewhere: the user sees what it is now, and then decides. */
async function giveWay(url: string, { account, book }: Place): Promise<ErrorMsg> {
  await storeCards(await book.read([url]), account);
  sendMessageToRenderer('autoSyncCardDav', [{ status: true, changedAddressBooks: [account.id] }]);
  return failure({
    title: 'Контакт изменён на сервере',
    text: 'Проверьте его новые данные и повторите действие',
  });
}
