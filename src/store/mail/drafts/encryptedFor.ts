import { AddressBookType } from '../../../constants/addressBooks';
import { getEmail, withLatinDomain } from '../../../shared/addresses';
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
  areTwoPeople,
  emailsOf,
  likeness,
  SAME_PERSON,
  selectMeantBy,
  selectPeopleAt,
  titleOf,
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

/** How much the name of a certificate is like that of a card. One of a firm often names whoever uses it, too. */
function ownership({ subjectFriendlyName = '', subjectName = '' }: PkiItem, name = ''): number {
  const user = Array.from(subjectName.matchAll(/^(?:SN|G)=(.+)$/gm), ([, part]) => part!).join(' ');
  return Math.max(likeness(subjectFriendlyName, name), likeness(user, name));
}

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

const isAbout = ({ contact }: Held, name: string): boolean => likeness(titleOf(contact), name) >= SAME_PERSON;

/** Of namesakes, the card that a certificate lies on tells whose it is. */
const belongsTo = (one: Held, name: string): boolean =>
  isOwner(one.certificate, name) && (isAbout(one, name) || !isOwner(one.certificate, titleOf(one.contact)));

/**
 * Those of a person that count without a question: all, as he may have only the key of one. Anybody can write any address on a card of a
 * book that others share: a certificate has to name the address, or none and its owner. On a card of the user's own book it may also
 * name another address that is noted there.
 */
function certificatesOf(person: ContactEntry, email: string, sound: readonly Held[]): readonly Held[] {
  const title = titleOf(person);
  const his = sound.filter((one) => {
    const { contact, certificate } = one;
    const isInOwnBook = contact.type === AddressBookType.local;
    // Two address books of the user may have somebody, one of them with his new certificate.
    const isOnHis = contact === person || (isInOwnBook && titleOf(contact) === title);
    if (namesNone(one))
      return belongsTo(one, title) || (isOnHis && isInOwnBook && ownership(certificate, title) > 0);
    const areNoted = isInOwnBook && (isOnHis || isAbout(one, title));
    return names(one, areNoted ? emailsOf(contact) : [email]) && (isOnHis || belongsTo(one, title));
  });
  // Where he reads this letter he may not have the key of one for another address. That for this one may name his firm.
  const isReadable = his.some((one) => namesNone(one) || names(one, [email]));
  const ofFirm = sound.filter((one) => names(one, [email]) && isAbout(one, title));
  return withoutOldEntries(isReadable ? his : [...his, ...ofFirm]);
}

/** Who reads a letter in the place of a person without a certificate: nobody who is surely another one, as the user is asked then. */
function findDeputy(
  person: ContactEntry | undefined,
  people: readonly ContactEntry[],
  ofAddress: readonly Held[],
): ContactEntry | undefined {
  const others = person ? people.filter((one) => areTwoPeople(one, person)) : [];
  const isOfAnother = (one: Held): boolean =>
    others.includes(one.contact) || others.some((other) => belongsTo(one, titleOf(other)));
  return ofAddress.find((one) => !isOfAnother(one))?.contact;
}

/** The certificates of a recipient: of all whom his entry in the letter means, or else of the first who has one for the address. */
function choose(
  recipient: string,
  meant: readonly ContactEntry[],
  people: readonly ContactEntry[],
  held: readonly Held[],
  own: readonly PkiItem[],
): EncryptedFor {
  const email = getEmail(recipient);
  const able = held.filter(canCount);
  const sound = able.filter(isSound);
  const isForAddress = (one: Held): boolean => names(one, [email]);
  const ofMeant = new Set<Held>();
  for (const person of meant) {
    // A shared book must not add somebody by his name alone to an address that the user's own book or a directory has.
    const isVouched = person.type !== AddressBookType.cardDav || person.type === people[0]?.type;
    const vouched = isVouched ? sound : sound.filter(isForAddress);
    for (const one of certificatesOf(person, email, vouched)) ofMeant.add(one);
    // A directory knows who has an address: the user's own card is of somebody else there, or of the same person.
    if (person.type === AddressBookType.LDAP && ofMeant.size > 0) break;
  }
  const deputy = ofMeant.size > 0 ? undefined : findDeputy(meant[0], people, sound.filter(isForAddress));
  const chosen = sound.filter((one) => ofMeant.has(one) || (one.contact === deputy && isForAddress(one)));
  const certificates = addCertificates(
    own,
    chosen.map(({ certificate }) => certificate),
  );
  const addressee = meant[0] ? titleOf(meant[0]) : '';
  const canOpen = certificates.some((one) => isOwner(one, addressee));
  const named = canOpen ? undefined : sound.find((one) => namesNone(one) && belongsTo(one, addressee));
  if (named) {
    const all = addCertificates(certificates, [named.certificate]);
    return { recipient, certificates: all, doubt: doubtOf(email, named) };
  }
  if (certificates.length > 0) return { recipient, certificates };

  const isOnTheirs = ({ contact }: Held): boolean => meant.includes(contact);
  const worth = (one: Held): number => {
    const isNamed = meant.some((person) => isOwner(one.certificate, titleOf(person)));
    const isForHim = isForAddress(one) || namesNone(one);
    return 8 * Number(isNamed) + 4 * Number(isOnTheirs(one)) + 2 * Number(isForHim) + Number(isSound(one));
  };
  const [doubted] = [...able].sort((a, b) => worth(b) - worth(a));
  if (!doubted) {
    const [fault] = [...held.filter(isOnTheirs), ...held].flatMap((one) => faultOf(one) || []);
    return { recipient, certificates: [], fault };
  }
  return { recipient, certificates: [doubted.certificate], doubt: doubtOf(email, doubted) };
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

/** Whom the window shows as the recipient first, and then whoever may be the same person by another name. */
function selectAddressees(state: RootState, recipient: string): readonly ContactEntry[] {
  const meant = selectMeantBy(state, recipient);
  return meant.filter((one) => !areTwoPeople(one, meant[0]!));
}

/** Whom a letter is encrypted for, if it is to be. What cards say of their certificates may be old: all are checked now. */
export const findEncryptedFor =
  (index: string): AppThunk<Promise<readonly EncryptedFor[]>> =>
  async (dispatch, getState) => {
    const draft = getState().messages.messageDrafts[index];
    if (!draft?.encrypt) return [];
    const recipients = recipientsOf(draft);
    const people = await dispatch(readPeople(recipients));
    const meant = recipients.map((recipient) => selectAddressees(getState(), recipient));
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
      const [ofAccount] = chosen.filter(
        (one) => canBeOpened(answers.get(one)) && !isNotInStore(getState(), one),
      );
      const inStore = others.filter((certificate) =>
        canCount({ certificate, answer: answers.get(certificate) }),
      );
      return choose(recipient, meant[place]!, people[place]!, checked, ofAccount ? [ofAccount] : inStore);
    });
  };
