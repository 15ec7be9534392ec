import { AddressBookType } from '../../../constants/addressBooks';
import { getEmail, withLatinDomain, withOpenDomains } from '../../../shared/addresses';
import { certificateEmails } from '../../../shared/certificateEmails';
import { addCertificates } from '../../../shared/certificateLists';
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
import {
  areInTwoAlphabets,
  emailsOf,
  likeness,
  mayBeSame,
  nameOf,
  SAME_PERSON,
  selectAddressee,
  selectPeopleAt,
  selectShownAs,
  titleOf,
  wholeNameOf,
} from './peopleByAddress';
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

/** Whom a certificate names. One of a firm often names whoever uses it, too. */
const ownersOf = ({ subjectFriendlyName = '', subjectName = '' }: PkiItem): readonly string[] => [
  subjectFriendlyName,
  Array.from(subjectName.matchAll(/^(?:SN|G)=(.+)$/gm), ([, part]) => part!).join(' '),
];

/**
 * How much the name of a certificate is like that of a card. In two alphabets, it may be the same. A card that was made from an address
 * alone has that for its name, which tells nothing.
 */
const ownership = (certificate: PkiItem, name = ''): number =>
  Math.max(
    ...ownersOf(certificate).map((owner) => likeness(owner, name)),
    Number(!name.includes('@') && areInTwoAlphabets(certificate.subjectFriendlyName ?? '', name)),
  );

const isOwner = (certificate: PkiItem, name?: string): boolean => ownership(certificate, name) >= SAME_PERSON;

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
  const others = selectSigners(state).filter((certificate) => {
    const emails = certificateEmails(certificate);
    const isNamed = accounts.some(({ mailAccountConnectionParams: { name } }) => isOwner(certificate, name));
    return emails.some(isMeant) || (emails.length === 0 && isNamed);
  });
  return { chosen, others };
}

/** A directory may still have what its people had before: of several entries only the newest counts. */
function withoutOldEntries(held: readonly Held[]): readonly Held[] {
  const isPublished = ({ contact }: Held): boolean => contact.type === AddressBookType.LDAP;
  const newest = held.find(isPublished)?.contact;
  return held.filter((one) => !isPublished(one) || one.contact === newest);
}

const namesNone = ({ certificate }: Held): boolean => certificateEmails(certificate).length === 0;

function names({ certificate }: Held, emails: readonly string[]): boolean {
  const wanted = new Set(emails.map(comparable));
  return certificateEmails(certificate).some((one) => wanted.has(comparable(one)));
}

/** The user tells apart whom he has in his own book. */
const areInOwnBook = (one: ContactEntry, other: ContactEntry): boolean =>
  one.type === AddressBookType.local && other.type === one.type;

/**
 * Whether a certificate is of the person: it lies on a card of his, which several books can have, or bears his name. Of namesakes, the
 * card that it lies on tells whose it is.
 */
function isOf(person: ContactEntry, { contact, certificate }: Held): boolean {
  const [title, other] = [titleOf(person), titleOf(contact)];
  const isCalledSo = likeness(other, title) >= SAME_PERSON;
  const isOnHis = contact === person || (areInOwnBook(contact, person) ? other === title : isCalledSo);
  return isOnHis || (isOwner(certificate, title) && (isCalledSo || !isOwner(certificate, other)));
}

/** Whether a certificate may name the person in other words than his card does. */
const mayBeOf = (person: ContactEntry, { contact, certificate }: Held): boolean =>
  !areInOwnBook(contact, person) &&
  mayBeSame(nameOf(person), [titleOf(contact), ...ownersOf(certificate)].join(' '));

/**
 * Whether a certificate names any address that the user has noted on its card. A card that somebody has sent can have the addresses of
 * two people: the names must not speak against it.
 */
const isForNotedAddress = (one: Held): boolean =>
  one.contact.type === AddressBookType.local &&
  names(one, emailsOf(one.contact)) &&
  mayBeSame(nameOf(one.contact), ownersOf(one.certificate).join(' '));

interface Addressee {
  readonly recipient: string;
  /** All that the window tells of him unasked. */
  readonly shown: string;
  readonly person?: ContactEntry;
}

/** So many signs of a name are in view also in a small window. A word that is cut there would be of no name. */
const SURELY_SHOWN = /^.{0,40}(?![\p{L}\p{M}\p{N}])/su;

/**
 * A letter is encrypted for whom the window shows as its recipient: with all sound certificates of his, as he may have the key of one
 * alone. They have to name the address, or an address that the user has noted for him, or else none and his name. If he has none at all,
 * those count that name the address and may be his by name. Whom a shared book alone names so has to be called in his certificate as the
 * window shows him, or not quite otherwise where that names the address. Before any other is used, the user is asked. What goes to an
 * address of his own, he can always read himself.
 */
function choose(
  { recipient, shown, person }: Addressee,
  people: readonly ContactEntry[],
  held: readonly Held[],
  own: readonly PkiItem[],
): EncryptedFor {
  const email = getEmail(recipient);
  const title = person ? titleOf(person) : '';
  const isForAddress = (one: Held): boolean => names(one, [email]);
  // Whoever has the address of a firm reads what it gets.
  const isHis = (one: Held): boolean =>
    person !== undefined && (isOf(person, one) || (!wholeNameOf(person) && isForAddress(one)));
  const isShared = person?.type === AddressBookType.cardDav;
  const inView = SURELY_SHOWN.exec(shown)?.[0] ?? '';
  // Anybody can write into a shared book, also a name of others beside an address and a certificate of his own. Short names and those of
  // departments are ordinary there: a question with each letter would soon be agreed to unread.
  const isInView = (one: Held): boolean =>
    !isShared ||
    one.contact.type === AddressBookType.local ||
    isOwner(one.certificate, inView) ||
    (isForAddress(one) &&
      (shown.startsWith(withOpenDomains(email)) || mayBeSame(inView, ownersOf(one.certificate).join(' '))));
  const isKnown = (one: Held): boolean => {
    const { type } = one.contact;
    if (!namesNone(one)) return isForAddress(one) || isForNotedAddress(one);
    // A shared book must not add somebody by his name alone to an address that the user's own book or a directory has, nor by one word.
    return (
      (!isShared || person.type === people[0]?.type) &&
      ownership(one.certificate, title) >= (type === AddressBookType.cardDav ? SAME_PERSON : 1)
    );
  };
  const able = held.filter(canCount);
  const sound = able.filter(isSound);
  const his = sound.filter(isHis);
  const known =
    his.length > 0
      ? his.filter(isKnown)
      : sound.filter((one) => person !== undefined && isForAddress(one) && mayBeOf(person, one));
  const chosen = known.filter(isInView);
  const certificates = addCertificates(
    own,
    withoutOldEntries(chosen).map(({ certificate }) => certificate),
  );
  if (chosen.length > 0 || own.some((one) => ownership(one, title) > 0)) return { recipient, certificates };

  const worth = (one: Held): number =>
    4 * Number(isHis(one)) + 2 * Number(isForAddress(one)) + Number(isSound(one));
  // Others may share an address with the user.
  const others = own.length > 0 ? his.filter(({ certificate }) => isOwner(certificate, title)) : able;
  const [doubted] = others.toSorted((a, b) => worth(b) - worth(a));
  if (doubted) {
    const all = addCertificates(own, [doubted.certificate]);
    return { recipient, certificates: all, doubt: doubtOf(email, doubted) };
  }
  if (own.length > 0) return { recipient, certificates };
  const [fault] = [...held.filter(isHis), ...held].flatMap((one) => faultOf(one) || []);
  return { recipient, certificates, fault };
}

/** A directory may be read anew just when it has told the certificates of somebody, and they are gone. */
const MOST_READINGS = 3;

/** Everybody with the addresses of the given recipients. A directory tells certificates only when it is asked for somebody. */
const readPeople =
  (recipients: readonly string[]): AppThunk<Promise<readonly (readonly ContactEntry[])[]>> =>
  async (dispatch, getState) => {
    const find = () => recipients.map((entry) => selectPeopleAt(getState(), getEmail(entry)));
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
    const meant = recipients.map((recipient) => ({
      recipient,
      shown: selectShownAs(getState(), recipient),
      person: selectAddressee(getState(), recipient),
    }));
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
    return meant.map((addressee, place) => {
      const checked = held[place]!.map((one) => ({ ...one, answer: answers.get(one.certificate) }));
      const { chosen, others } = own[place]!;
      const [ofAccount] = chosen.filter(
        (one) => canBeOpened(answers.get(one)) && !isNotInStore(getState(), one),
      );
      const inStore = others.filter((certificate) =>
        canCount({ certificate, answer: answers.get(certificate) }),
      );
      return choose(addressee, people[place]!, checked, ofAccount ? [ofAccount] : inStore);
    });
  };
