import { AddressBookType } from '../../../constants/addressBooks';
import { getEmail, personIn, withLatinDomain } from '../../../shared/addresses';
import { certificateEmails } from '../../../shared/certificateEmails';
import { isPast } from '../../../shared/isPast';
import { withFullStop } from '../../../shared/withFullStop';
import type { PkiItem } from '../../../types/pkiItem';
import { isNotInStore } from '../../certificates/asKnownNow';
import { type Answer, checkNow } from '../../certificates/checkCertificates';
import { hasPresentKey, selectSigners } from '../../certificates/lists';
import type { ContactEntry } from '../../contacts/contactsState';
import { loadDirectoryDetails } from '../../contacts/loadContacts';
import type { AppThunk, RootState } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { emailsOf, keyOf, selectPeopleOf, wholeNameOf, wordsOf } from './peopleByAddress';
import { certificateOfAccount, recipientsOf } from './recipients';

/** With what a letter is encrypted for one of its recipients; without certificates it must not go out. */
export interface EncryptedFor {
  readonly recipient: string;
  readonly certificates: readonly PkiItem[];
  /** Says whose certificate it is, or what is wrong with it, where the user has to agree first. */
  readonly doubt?: string;
  /** Why the certificates that he has will not do. */
  readonly fault?: string;
}

/** A certificate on a card that has the recipient's address, with what a check has just said of it. */
interface Held {
  readonly contact: ContactEntry;
  readonly certificate: PkiItem;
  readonly answer?: Answer;
  /** Only its name stands on the card, and the store does not hold it. */
  readonly isMissing?: boolean;
}

const comparable = (email: string): string => withLatinDomain(email.trim()).toLowerCase();

/** Whether the certificate says that it belongs to whom the card names. */
function isOwner(
  { subjectFriendlyName = '', subjectName = '' }: PkiItem,
  contact: ContactEntry | undefined,
): boolean {
  const name = [contact?.surname, contact?.name, contact?.middleName].filter(Boolean).join(' ');
  const words = wordsOf(name || contact?.organization || '');
  const parts = Array.from(subjectName.matchAll(/^(?:SN|G)=(.+)$/gm), ([, part]) => part!);
  const owner = wordsOf([subjectFriendlyName, ...parts].join(' '));
  // Many certificates leave out the middle name that a card has.
  const short = contact?.surname && contact.name ? wordsOf(`${contact.surname} ${contact.name}`) : [];
  const isNamedShortly = owner.length > 0 && owner.every((word) => short.includes(word));
  if (isNamedShortly) return short.every((word) => owner.includes(word));
  // Of one word alone there are too many others.
  return words.length > 1
    ? words.every((word) => owner.includes(word))
    : words.length === 1 && words.join() === wordsOf(subjectFriendlyName).join();
}

const titleOf = (contact: ContactEntry): string => wholeNameOf(contact) || contact.organization || '';

/** Two address books of the user may have somebody, one of them with his new certificate. */
const isSamePerson = (one: ContactEntry, other: ContactEntry): boolean =>
  one === other ||
  (one.type === AddressBookType.local &&
    other.type === AddressBookType.local &&
    titleOf(one) === titleOf(other));

/** With or without a middle name, or with a department behind it. */
function areAlike(one: string, other: string): boolean {
  const [few, many] = [wordsOf(one), wordsOf(other)].sort((a, b) => a.length - b.length);
  return few!.length > 1 && few!.every((word) => many!.includes(word));
}

/**
 * Whether the letter names the contact, and not whom the window shows: of those who share an address with somebody in the user's own
 * book, perhaps only a directory knows him.
 */
function isWritten(recipient: string, contact: ContactEntry, shown: ContactEntry): boolean {
  const { name } = personIn(recipient);
  return !areAlike(name, titleOf(shown)) && areAlike(name, titleOf(contact));
}

/** Whoever has the key of a revoked certificate is not known, and that of an expired one may be gone. */
const canCount = ({ certificate, answer, isMissing }: Omit<Held, 'contact'>): boolean =>
  !isMissing && canBeOpened(answer) && !(certificate.notAfter && isPast(certificate.notAfter));

/** Nothing is encrypted for any other certificate, whoever asks for it. */
const canBeOpened = (answer: Answer | undefined): boolean =>
  !answer?.isRevoked && !answer?.isNotForEncryption;

const isSound = ({ answer }: Held): boolean => Boolean(answer?.status || answer?.isUnproven);

function doubtOf(email: string, { certificate, answer }: Held): string {
  const emails = certificateEmails(certificate).join(', ');
  const name = `«${certificate.subjectFriendlyName ?? ''}»${emails && ` (${emails})`}`;
  const reason = answer?.status || answer?.isUnproven ? undefined : answer?.reason;
  return [`Для ${email} есть только сертификат ${name}.`, reason && withFullStop(reason)]
    .filter(Boolean)
    .join(' ');
}

function faultOf({ answer, isMissing }: Held): string | undefined {
  if (isMissing) return 'Сертификата нет в хранилище';
  return answer?.isNotForEncryption ? 'Сертификат предназначен только для подписи' : answer?.reason;
}

interface OwnCertificates {
  /** Of the account with the address: its key lies here, also when the certificate has expired. */
  readonly chosen: readonly PkiItem[];
  readonly others: readonly PkiItem[];
}

/**
 * Whoever writes to an address of his own needs no card of himself: its account has a certificate, or his store has some that name
 * the address, or name none and belong to him.
 */
function ownCertificates(state: RootState, email: string): OwnCertificates {
  const isMeant = (one: string): boolean => comparable(one) === comparable(email);
  const accounts = state.mailAccounts.mailAccounts.filter((account) =>
    isMeant(account.mailAccountConnectionParams.mail),
  );
  const chosen = accounts.flatMap(({ mailAccountSafetyParams: { certificate } }) =>
    certificate?.hash ? [certificate] : [],
  );
  if (accounts.length === 0) return { chosen: [], others: [] };
  const people = accounts.map(({ mailAccountConnectionParams: { name } }) => ({ name }) as ContactEntry);
  const others = selectSigners(state).filter((certificate) => {
    const emails = certificateEmails(certificate);
    return emails.some(isMeant) || (!emails.length && people.some((one) => isOwner(certificate, one)));
  });
  return { chosen, others };
}

/**
 * The certificates of a recipient. Anybody can write any address on a card of a book that others share: a certificate counts by
 * itself only when it names the address, or names none and belongs to whom the window shows.
 */
function choose(
  recipient: string,
  people: readonly ContactEntry[],
  held: readonly Held[],
  own: readonly PkiItem[],
): EncryptedFor {
  const email = getEmail(recipient);
  const able = held.filter(canCount);
  const names = ({ certificate }: Held, emails: readonly string[]): boolean => {
    const his = new Set(emails.map(comparable));
    return certificateEmails(certificate).some((one) => his.has(comparable(one)));
  };
  const namesAddress = (one: Held): boolean => {
    const { certificate, contact } = one;
    // The user himself has noted where else that person can be reached.
    const isNoted =
      contact.type === AddressBookType.local &&
      isSamePerson(contact, people[0]!) &&
      isOwner(certificate, contact);
    return names(one, isNoted ? emailsOf(contact) : [email]);
  };
  const namesOwner = ({ certificate, contact }: Held): boolean =>
    certificateEmails(certificate).length === 0 &&
    isOwner(certificate, contact) &&
    isOwner(certificate, people[0]);
  const sound = able.filter(isSound);
  // Others may share the address.
  const his = sound.filter(({ certificate }) => isOwner(certificate, people[0]));
  const atAddress = sound.filter((one) => names(one, [email]));
  const ofShown = his.find((one) => atAddress.includes(one)) ?? sound.find(namesOwner);
  const first =
    atAddress.find(({ contact }) => isWritten(recipient, contact, people[0]!)) ??
    ofShown ??
    // Where he reads this letter he may not have the key of one that names another address of his. This one may name his firm.
    atAddress.find(({ contact }) => keyOf(titleOf(contact)) === keyOf(titleOf(people[0]!))) ??
    // Nor has the user himself here, where his account has one.
    (own.length > 0 ? undefined : his.find(namesAddress)) ??
    atAddress[0];
  if (first) {
    // What the window shows on his card counts, too: it may be newer, and he has perhaps only its key. Whom it shows reads the
    // letter also when that names somebody else.
    const isHis = ({ contact }: Held): boolean =>
      [first.contact, people[0]!, ofShown?.contact].some((one) => one && isSamePerson(contact, one));
    const chosen = sound.filter((one) => isHis(one) && (namesAddress(one) || namesOwner(one)));
    return { recipient, certificates: chosen.map(({ certificate }) => certificate) };
  }
  if (own.length > 0) return { recipient, certificates: own };
  const doubted =
    able.find((one) => names(one, [email]) || namesOwner(one)) ??
    his[0] ??
    able.find(namesAddress) ??
    able.find(isSound) ??
    able[0];
  if (!doubted) return { recipient, certificates: [], fault: held.map(faultOf).find(Boolean) };
  return { recipient, certificates: [doubted.certificate], doubt: doubtOf(email, doubted) };
}

/** A directory may be read anew just when it has told the certificates of somebody, and they are gone. */
const MOST_READINGS = 3;

/** Everybody with the addresses of the given recipients. A directory tells certificates only when it is asked for somebody. */
const readPeople =
  (recipients: readonly string[]): AppThunk<Promise<readonly (readonly ContactEntry[])[]>> =>
  async (dispatch, getState) => {
    const find = () => recipients.map((entry) => selectPeopleOf(getState(), entry));
    const unreadable = new Set<string>();
    for (let reading = 0; reading < MOST_READINGS; reading += 1) {
      const unread = find().flatMap((people) =>
        people.filter(({ id, certificates }) => !certificates && !unreadable.has(id)),
      );
      if (unread.length === 0) break;
      const ids = [...new Set(unread.map(({ id }) => id))];
      for (const id of await dispatch(loadDirectoryDetails(ids))) unreadable.add(id);
    }
    return find();
  };

/** Whom a letter is encrypted for, if it is to be. What cards say of their certificates may be old: all are checked now. */
export const findEncryptedFor =
  (index: string): AppThunk<Promise<readonly EncryptedFor[]>> =>
  async (dispatch, getState) => {
    const draft = getState().messages.messageDrafts[index];
    if (!draft?.encrypt) return [];
    const recipients = recipientsOf(draft);
    const people = await dispatch(readPeople(recipients));
    const held = people.map((some) =>
      some.flatMap((contact) =>
        (contact.certificates ?? []).filter(hasPresentKey).map((certificate) => ({
          contact,
          certificate,
          isMissing: isNotInStore(getState(), certificate),
        })),
      ),
    );
    const own = recipients.map((recipient) => ownCertificates(getState(), getEmail(recipient)));
    const all = [
      ...held.flat().map(({ certificate }) => certificate),
      ...own.flatMap(({ chosen, others }) => [...chosen, ...others]),
      // The sender's own copy is encrypted for it, too, whoever gets the letter.
      ...certificateOfAccount(getState(), selectAccount(getState(), draft.message.profileId)),
    ];
    const answers = await dispatch(checkNow([...new Set(all)]));
    return recipients.map((recipient, place) => {
      const checked = held[place]!.map((one) => ({ ...one, answer: answers.get(one.certificate) }));
      const { chosen, others } = own[place]!;
      const [ofAccount] = chosen.filter((one) => canBeOpened(answers.get(one)));
      const inStore = others.filter((certificate) =>
        canCount({ certificate, answer: answers.get(certificate) }),
      );
      return choose(recipient, people[place]!, checked, ofAccount ? [ofAccount] : inStore);
    });
  };
