import {
  getEmail,
  parseRecipient,
  personWithAddress,
  toAsciiDomain,
  exposeLookalikeDomains,
} from '../../../shared/mail/addresses';
import { certificateEmails } from '../../../shared/certificates/certificateEmails';
import { addCertificates } from '../../../shared/certificates/certificateLists';
import { isPast } from '../../../shared/text/isPast';
import { withFullStop } from '../../../shared/text/withFullStop';
import type { PkiItem } from '../../../types/pkiItem';
import { needsImport } from '../../certificates/withCurrentStatus';
import { type Answer, checkCertificatesOnce } from '../../certificates/checkCertificates';
import { hasSupportedKeyAlgorithm, selectSigners } from '../../certificates/lists';
import type { ContactEntry } from '../../contacts/contactsState';
import { loadDirectoryDetails } from '../../contacts/loadContacts';
import { type Agreement, isAgreed } from '../../requests/agreements';
import type { AppThunk, RootState } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import {
  eachPerson,
  fullerName,
  fullNameOf,
  isSameName,
  isSamePerson,
  type NameWords,
  namesInCertificate,
  selectAddressee,
  selectPeopleAt,
  selectRecipientName,
  titleInView,
  titleOf,
  withoutAddress,
  wordsOf,
} from './peopleByAddress';
import { certificateOfAccount, recipientsOf } from './recipients';

/** A certificate that may be another person's, or is not valid: the user has to agree to it. */
export interface DoubtfulCertificate {
  readonly text: string;
  readonly agreement: Agreement;
}

/** The certificates that a letter is encrypted with for one of its recipients. Without any, it cannot be sent. */
export interface EncryptedFor {
  readonly recipient: string;
  /** The recipient with the name that the user chose for an earlier letter. It replaces `recipient` when the letter is sent. */
  readonly named?: string;
  readonly certificates: readonly PkiItem[];
  readonly doubt?: DoubtfulCertificate;
  /** Names of contacts who share the address: the user has to say which of them is meant. */
  readonly candidates?: readonly string[];
  /** Why the recipient's certificates cannot be used. */
  readonly fault?: string;
}

/** A certificate stored on a contact that has the recipient's address, with the result of its check. */
interface Held {
  readonly contact: ContactEntry;
  readonly certificate: PkiItem;
  readonly answer?: Answer;
  /**
   * The certificate itself is missing: earlier versions stored only its name in the contact, and the certificate store does not
   * have it either.
   */
  readonly isMissing?: boolean;
}

const comparable = (email: string): string => toAsciiDomain(email.trim()).toLowerCase();

const namesAddress = (certificate: PkiItem, email: string): boolean =>
  certificateEmails(certificate).some((one) => comparable(one) === comparable(email));

const canBeOpened = (answer: Answer | undefined): boolean =>
  !answer?.isRevoked && !answer?.isNotForEncryption;

/** The key of a revoked certificate may be stolen, that of an expired one lost. */
const isUsable = ({ certificate, answer, isMissing }: Omit<Held, 'contact'>): boolean =>
  !isMissing && canBeOpened(answer) && !(certificate.notAfter && isPast(certificate.notAfter));

const isValid = ({ answer }: Held): boolean => Boolean(answer?.status || answer?.isUnproven);

function faultOf({ answer, isMissing }: Held): string | undefined {
  if (isMissing) return 'Сертификата нет в хранилище';
  return answer?.isNotForEncryption ? 'Сертификат предназначен только для подписи' : answer?.reason;
}

interface OwnCertificates {
  /** Certificates of the accounts with this address. Expired ones count as well, because the user still has their keys. */
  readonly chosen: readonly PkiItem[];
  /** Personal certificates that name the address, or the user and no address. */
  readonly others: readonly PkiItem[];
}

/** If the address is one of the user's own, returns certificates whose keys the user has. No contact is needed for that. */
function ownCertificates(state: RootState, email: string): OwnCertificates {
  const accounts = state.mailAccounts.mailAccounts.filter(
    ({ mailAccountConnectionParams: { mail } }) => comparable(mail) === comparable(email),
  );
  if (accounts.length === 0) return { chosen: [], others: [] };
  const names = accounts.map(({ mailAccountConnectionParams: { name } }) => wordsOf(name ?? ''));
  return {
    chosen: accounts.flatMap(({ mailAccountSafetyParams: { certificate } }) =>
      certificate?.hash ? [certificate] : [],
    ),
    others: selectSigners(state).filter(
      (certificate) =>
        namesAddress(certificate, email) ||
        (certificateEmails(certificate).length === 0 &&
          namesInCertificate(certificate).some((owner) => names.some((name) => isSameName(owner, name)))),
    ),
  };
}

interface Recipient {
  readonly email: string;
  /** The name in the letter; empty if there is only an address. */
  readonly name: NameWords;
  /** The name with all that contacts and certificates add to it; empty if there is none. */
  readonly fullName: NameWords;
  /** See `selectRecipientName`. Stored agreements contain it. */
  readonly shown: string;
  readonly contact?: ContactEntry;
  /** Names of the people who may be meant, chosen so that they differ. */
  readonly candidates?: readonly string[];
}

/** The name of the contact or, if another person with the address has the same one, the name in its certificate. */
function selectTellingName(state: RootState, contact: ContactEntry, email: string): string {
  const title = titleOf(contact);
  const owners = (contact.certificates ?? []).flatMap(({ subjectFriendlyName }) => subjectFriendlyName ?? []);
  const isTelling = (name: string): boolean =>
    selectAddressee(state, personWithAddress(name, email)).contact === contact;
  return [title, ...owners].find(isTelling) ?? title;
}

function selectRecipient(state: RootState, entry: string): Recipient {
  const { email, ...written } = parseRecipient(entry);
  const name = wordsOf(withoutAddress(written.name));
  const { contact, candidates } = selectAddressee(state, entry);
  const fullName = fullerName(name, contact ? fullNameOf(contact) : []);
  const names =
    candidates && eachPerson(candidates).map((candidate) => selectTellingName(state, candidate, email));
  return {
    ...{ email, name, fullName, contact },
    shown: selectRecipientName(state, entry),
    candidates: names?.toSorted((a, b) => a.localeCompare(b, 'ru')),
  };
}

/** What the user agrees to by choosing one of the `candidates` who share the address of a recipient. */
export function choiceOf(recipient: string, candidates: readonly string[], chosen: string): Agreement {
  const { name, email } = parseRecipient(recipient);
  const written = wordsOf(withoutAddress(name)).join(' ');
  return ['chooseRecipient', written, comparable(email), chosen, ...candidates];
}

/** Returns the recipient with the name that the user has chosen for an earlier letter; undefined if they have chosen none. */
const findNamed =
  (entry: string): AppThunk<Promise<string | undefined>> =>
  async (_dispatch, getState) => {
    const { candidates = [], email } = selectRecipient(getState(), entry);
    const agreed = await Promise.all(candidates.map((name) => isAgreed(choiceOf(entry, candidates, name))));
    const [chosen, another] = candidates.filter((_, place) => agreed[place]);
    // Two composers may have asked at the same time, and got different answers.
    return chosen !== undefined && another === undefined ? personWithAddress(chosen, email) : undefined;
  };

/**
 * A certificate is the recipient's if two of three things fit: it is stored on a contact with their name, it names the address,
 * it names them.
 */
function belongsTo(
  { email, name, fullName, candidates }: Recipient,
  people: readonly ContactEntry[],
  { contact, certificate }: Held,
): boolean {
  const isForAddress = namesAddress(certificate, email);
  if (fullName.length === 0) return isForAddress && !candidates;
  const among = people.map(fullNameOf);
  const isRecipient = (one: NameWords): boolean => isSamePerson(one, fullName, among);
  const owners = namesInCertificate(certificate);
  const isNamed = (title: NameWords): boolean => owners.some((owner) => isSameName(owner, title));
  const isContactNamed = isNamed(titleInView(contact));
  if (isRecipient(fullNameOf(contact)))
    return isForAddress || (isContactNamed && (name.length === 0 || isNamed(name)));
  // The certificate is stored on another contact with the recipient's address. It may still be the recipient's, but not if it
  // names that contact: a certificate of "Жуков Иван" belongs to the contact "Иван Петрович Жуков", even if the letter is to
  // "Иван".
  return isForAddress && !isContactNamed && owners.some(isRecipient);
}

function doubtOf({ email, shown }: Recipient, { certificate, answer }: Held): DoubtfulCertificate {
  const { subjectFriendlyName: owner = '', hash = '' } = certificate;
  const emails = namesAddress(certificate, email) ? '' : certificateEmails(certificate).join(', ');
  const reason = answer?.status || answer?.isUnproven ? '' : (answer?.reason ?? '');
  const address = exposeLookalikeDomains(email);
  const recipient = shown.startsWith(address) ? shown : `получателя ${shown} (${address})`;
  const certificateName = `«${owner}»${emails && ` (${emails})`}`;
  return {
    text: [`Для ${recipient} есть только сертификат ${certificateName}.`, reason && withFullStop(reason)]
      .filter(Boolean)
      .join(' '),
    agreement: ['encryptLetter', shown, comparable(email), hash, reason],
  };
}

/**
 * Chooses the certificates to encrypt with: all valid ones of the recipient. If there are none, chooses the best other one with a
 * `doubt`, which the user is asked about before the letter is sent.
 */
function choose(
  recipient: Recipient,
  people: readonly ContactEntry[],
  held: readonly Held[],
  own: readonly PkiItem[],
): Omit<EncryptedFor, 'recipient'> {
  const isTheirs = (one: Held): boolean => belongsTo(recipient, people, one);
  const usable = held.filter(isUsable);
  const theirs = usable.filter((one) => isValid(one) && isTheirs(one));
  const certificates = addCertificates(
    own,
    theirs.map(({ certificate }) => certificate),
  );
  if (certificates.length > 0) return { certificates };
  const { candidates, email, contact } = recipient;
  if (usable.length === 0) {
    const [fault] = [...held.filter(isTheirs), ...held].flatMap((one) => faultOf(one) || []);
    return { certificates, fault };
  }
  if (candidates) return { certificates, candidates };
  const worth = (one: Held): number =>
    8 * Number(isTheirs(one)) +
    4 * Number(one.contact === contact) +
    2 * Number(namesAddress(one.certificate, email)) +
    Number(isValid(one));
  const [doubted] = usable.toSorted((a, b) => worth(b) - worth(a));
  return { certificates: [doubted!.certificate], doubt: doubtOf(recipient, doubted!) };
}

/**
 * Reading is repeated, because a sync of the directory can remove the certificates from the contacts right after they were
 * read.
 */
const MOST_READINGS = 3;

/** The contacts with the address of each recipient. Certificates of a directory are read only when they are needed. */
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

/**
 * Finds the certificates for each recipient of an encrypted letter. All are checked again, because contacts may hold old
 * results.
 */
export const resolveRecipientCertificates =
  (index: string): AppThunk<Promise<readonly EncryptedFor[]>> =>
  async (dispatch, getState) => {
    const draft = getState().messages.messageDrafts[index];
    if (!draft?.encrypt) return [];
    const entries = recipientsOf(draft);
    const people = await dispatch(readPeople(entries));
    const named = await Promise.all(entries.map((entry) => dispatch(findNamed(entry))));
    const recipients = entries.map((entry, place) => selectRecipient(getState(), named[place] ?? entry));
    const held = people.map((some) =>
      some.flatMap((contact) =>
        (contact.certificates ?? []).filter(hasSupportedKeyAlgorithm).map((certificate) => ({
          contact,
          certificate,
          isMissing: needsImport(getState(), certificate),
        })),
      ),
    );
    const own = recipients.map(({ email }) => ownCertificates(getState(), email));
    const all = [
      ...held.flat().map(({ certificate }) => certificate),
      ...own.flatMap(({ chosen, others }) => [...chosen, ...others]),
      // The copy that the sender keeps is encrypted for this certificate.
      ...certificateOfAccount(getState(), selectAccount(getState(), draft.message.profileId)),
    ];
    const answers = await dispatch(checkCertificatesOnce([...new Set(all)]));
    const found = recipients.map((recipient, place): EncryptedFor => {
      const checked = held[place]!.map((one) => ({ ...one, answer: answers.get(one.certificate) }));
      const { chosen, others } = own[place]!;
      const [ofAccount] = chosen.filter(
        (one) => canBeOpened(answers.get(one)) && !needsImport(getState(), one),
      );
      const inStore = others.filter((certificate) =>
        isUsable({ certificate, answer: answers.get(certificate) }),
      );
      const readable = ofAccount ? [ofAccount] : inStore;
      const entry = { recipient: entries[place]!, named: named[place] };
      return { ...entry, ...choose(recipient, people[place]!, checked, readable) };
    });
    const isSettled = ({ doubt }: EncryptedFor) => doubt && isAgreed(doubt.agreement);
    const settled = await Promise.all(found.map(isSettled));
    return found.map((one, place) => (settled[place] ? { ...one, doubt: undefined } : one));
  };
