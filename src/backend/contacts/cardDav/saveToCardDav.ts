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
 * Creates the contact on the server and stores it here. Returns its row id. Set `isOwnId` if the contact form has generated
 * `contact.UID`: if the server's first response was lost, saving again then updates the card instead of adding another.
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
  // A sync may already have stored the new card, but without the fields that vCards do not have, such as the phone extension. In
  // this case, update its row.
  const known = dataBase.getCardDavETags(account.id).find(({ url }) => url === card.url);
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

/**
 * Updates the contact on the server and here. Fields that `contact` lacks stay as they are. Returns the row id, or 0 if the
 * contact was deleted here in the meantime.
 */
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
  // If the card only links to a certificate, keep the link: a copy would be outdated when the linked certificate is renewed.
  const fetched = fetchedCertificates(old, before.certificates);
  const certificates = withoutCertificates(edited.certificates ?? [], fetched);
  // True if the user has removed the birthday. A birthday without a year is never shown, so it stays on the card.
  const isBirthdayOut = before.birthday && !edited.birthday;
  // Earlier versions did not show these certificates, so the user cannot have removed them, and they stay on the card.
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

/** Deletes the contact on its server, then here. If the server rejects the deletion, the contact stays in both places. */
export async function deleteCardDavContact(
  id: number,
  open: typeof openAccount = openAccount,
): Promise<void> {
  const { url, eTag, cdAccountId } = dataBase.getCardDavContact(id);
  const account = dataBase.getCardDavAccount(cdAccountId!);
  if (url) {
    // Throws if the account only downloads contacts, because the next sync would bring the contact back.
    expectWritable(account);
    const book = await open(account);
    if (!(await book.remove({ url, eTag: eTag ?? '' }))) throw await conflictError(url, { account, book });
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

/**
 * Returns the text of a card. Adds a name if there is none, because servers reject cards without one. Leaves out empty phone
 * numbers, which phones would show.
 */
function textFor(card: VCard): string {
  const filled = card.filter((one) => one.name !== 'TEL' || textOf(one).trim() !== '');
  if (propertiesOf(card, 'FN').length > 0) return writeVCard(filled);
  const [name] = ['EMAIL', 'ORG', 'TEL'].flatMap((key) => propertiesOf(filled, key).map(textOf));
  return writeVCard([...filled, property('FN', name?.replace(/@.*/s, '') || 'Без имени')]);
}

async function create(book: CardDavBook, card: VCard): Promise<ServerCard> {
  let sent = await book.create(book.newUrl(), textFor(card));
  if (sent.state === 'taken') {
    // The server has a card with this UID, because the contact is a copy of another one. Give the copy a UID of its own.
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
  // The card was deleted on the server while the user was editing it. Create it again.
  if ((await book.read([stored.url])).length === 0) return create(book, card);
  throw await conflictError(stored.url, place);
}

/**
 * Replaces a card on servers that cannot change one: creates a new card, then deletes the old one. If the server rejects the new
 * card while the old one exists, tries again afterwards, and restores the old one if that fails too.
 */
async function putInPlaceOf(stored: ServerCard, card: VCard, place: Place): Promise<ServerCard> {
  const { book } = place;
  const sent = await book.create(book.newUrl(), textFor(card));
  const isRemoved = await book.remove(stored);
  if (sent.state === 'stored') return sent.card;
  if (!isRemoved) throw await conflictError(stored.url, place);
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

/**
 * Call this if a card was changed on the server. Stores and shows the server's version, and returns an error that asks the user
 * to check it.
 */
async function conflictError(url: string, { account, book }: Place): Promise<ErrorMsg> {
  await storeCards(await book.read([url]), account);
  sendMessageToRenderer('autoSyncCardDav', [{ status: true, changedAddressBooks: [account.id] }]);
  return failure({
    title: 'Контакт изменён на сервере',
    text: 'Проверьте его новые данные и повторите действие',
  });
}
