/*
 * Converts mail accounts between the nested record that the interface edits and the flat row that
 * the database stores, and tells which accounts the periodic jobs skip. On the way to the row,
 * switches become 0 or 1, ports become numbers, and whatever has no column of its own is packed
 * into JSON texts; toAccount undoes this for each row. The way there and back is not exact:
 * certificates lose apostrophes and check results, and folders return as storedFolders leaves
 * them. A new setting has to be added to both directions, or it is lost when the account is stored
 * and read again.
 */
import type { MailAccountParams, MailAccountProfile, MailAccountRecord } from '../types/mailAccount';
import type { SpecialFolderInfo } from '../types/mailFolder';
import { storedJson } from './storedJson';

/**
 * How often in a row an account could not be reached. From the third time on, the periodic jobs leave it out until its
 * count is cleared.
 */
export const FAILURES_UNTIL_LEFT_OUT = 3;

/**
 * A missing count is taken as 0, so an account without recorded failures stays in. Two failures
 * keep it in, three leave it out.
 */
export const isLeftOut = ({ mailAccountConnectionParams: params }: MailAccountRecord): boolean =>
  (params.errorCount ?? 0) >= FAILURES_UNTIL_LEFT_OUT;

/**
 * Readonly, because storedFolders builds new folder objects under the same keys and leaves those
 * of the edited account untouched.
 */
type Folders = Readonly<Record<string, SpecialFolderInfo>>;

/** Folders as they are stored: one that is not wanted exists only here, and no change is waiting any more. */
export const storedFolders = (folders: Folders): Folders =>
  Object.fromEntries(
    Object.entries(folders).map(([key, folder]) => [
      key,
      { ...folder, location: folder.required ? folder.location : 'local', changed: false },
    ]),
  );

/**
 * A switch that was never set is stored as 0 and therefore read back as false, not as undefined.
 */
const toBit = (isOn: boolean | undefined): number => (isOn ? 1 : 0);

/**
 * Turns the text of the port field into a number: '993' gives 993, while a missing, empty or
 * non-numeric text gives null, which empties the column.
 */
const toPort = (port: string | undefined): number | null => {
  const number = Number.parseInt(port ?? '', 10);
  // Tests for NaN and not for a falsy value, so that '0' stays 0 and does not become null.
  return Number.isNaN(number) ? null : number;
};

/**
 * The row of an account as the interface edits it: every column of the form is there, null when it was emptied. The
 * row's `photo` and `inactive` are not part of the form.
 */
export function fillProfileFromAccount(
  account: MailAccountRecord,
): Omit<MailAccountProfile, 'id' | 'photo' | 'inactive'> & { readonly id?: number } {
  const connection = account.mailAccountConnectionParams;
  const safety = account.mailAccountSafetyParams;
  // An account may come without common settings. The empty object then turns each of its switches
  // into 0 and both send settings into null.
  const common = account.mailAccountCommonParams ?? {};
  const { incoming, outgoing } = connection;
  // These settings share one JSON column. JSON.stringify drops keys that are undefined, which is
  // why toAccount puts empty lists in place of missing rules and mailings.
  const otherParams: MailAccountParams = {
    mailProcessingRules: account.mailProcessingRules,
    mailingsSettings: account.mailAccountMailings,
    mailDefaultFolders: storedFolders(connection.mailFolders ?? {}),
    capabilityCreateSpecialUse: connection.capabilityCreateSpecialUse,
  };
  // The id is copied only if the account has that key, as spreading false adds nothing. The
  // protocol is compared exactly, so anything but 'pop', even 'POP', is stored as imap.
  // Apostrophes can be cut from the finished certificate text because JSON syntax itself uses
  // none, so the text can still be parsed.
  return {
    ...('id' in account && { id: account.id }),
    email: connection.mail,
    login: connection.login ?? null,
    password: connection.password ?? null,
    name: connection.name ?? null,
    syncPeriod: connection.syncPeriod || 0,
    errorCount: connection.errorCount || 0,
    incomeProtocol: incoming.protocol === 'pop' ? 'pop' : 'imap',
    imapServer: incoming.server ?? null,
    imapPort: toPort(incoming.port),
    imapConnectionType: incoming.encryption ?? null,
    smtpServer: outgoing.server ?? null,
    smtpPort: toPort(outgoing.port),
    smtpConnectionType: outgoing.encryption ?? null,
    // Stored certificates hold no apostrophes.
    certificate: safety.certificate ? storedJson(safety.certificate).replaceAll("'", '') : null,
    addSignInfoToLetters: toBit(safety.addSignInfoToLetters),
    addElectronicSign: toBit(safety.addElectronicSign),
    emailMatchingForIncoming: toBit(safety.emailMatchingForIncoming),
    emailMatchingForYours: toBit(safety.emailMatchingForYours),
    encryptOutgoingLetters: toBit(safety.encryptOutgoingLetters),
    encryptOutgoingForMyself: toBit(safety.encryptOutgoingForMyself),
    inDecryptedForm: toBit(safety.inDecryptedForm),
    inEncryptedForm: toBit(safety.inEncryptedForm),
    eraseMailFromServer: toBit(safety.eraseMailFromServer),
    imagesDisplay: toBit(common.imagesDisplay),
    lettersGrouping: toBit(common.lettersGrouping),
    markAsRead: toBit(common.markAsRead),
    newLetterNotification: toBit(common.newLetterNotification),
    noticeDelivery: toBit(common.noticeDelivery),
    noticeRead: toBit(common.noticeRead),
    hideReports: toBit(common.hideReports),
    sendCancel: common.sendCancel ?? null,
    sendNoticeRead: common.sendNoticeRead ?? null,
    signParams: JSON.stringify(account.mailAccountSignParams ?? []),
    otherParams: JSON.stringify(otherParams),
  };
}

/** The same rows as the interface edits them. A text that is no JSON fails for all: nothing of it may get lost. */
export const fillAccountFromProfile = (rows: readonly MailAccountProfile[]): MailAccountRecord[] =>
  rows.map(toAccount);

/**
 * Null and the empty text mean that there is no value; JSON.parse would throw on the latter. The
 * text 'null' is parsed and gives null, so callers that need a default apply ?? to the result. T
 * is only asserted: the shape of the parsed value is not checked.
 */
const parsed = <T>(text: string | null): T | undefined => (text ? (JSON.parse(text) as T) : undefined);

/**
 * Null columns become undefined. Most switches are on only for exactly 1, so a 2 reads as off, but
 * noticeDelivery, noticeRead and hideReports are on for any number other than 0.
 */
function toAccount(row: MailAccountProfile): MailAccountRecord {
  // The empty object stands in for a missing text, so that the reads of params below do not throw.
  const params = parsed<MailAccountParams>(row.otherParams) ?? {};
  return {
    id: row.id,
    mailAccountConnectionParams: {
      mail: row.email ?? '',
      password: row.password ?? undefined,
      name: row.name ?? undefined,
      login: row.login ?? undefined,
      syncPeriod: row.syncPeriod ?? undefined,
      errorCount: row.errorCount ?? undefined,
      incoming: {
        protocol: row.incomeProtocol ?? undefined,
        server: row.imapServer ?? undefined,
        port: row.imapPort?.toString(),
        encryption: row.imapConnectionType ?? undefined,
      },
      outgoing: {
        server: row.smtpServer ?? undefined,
        port: row.smtpPort?.toString(),
        encryption: row.smtpConnectionType ?? undefined,
      },
      mailFolders: params.mailDefaultFolders,
      capabilityCreateSpecialUse: params.capabilityCreateSpecialUse,
    },
    mailAccountSafetyParams: {
      certificate: parsed(row.certificate),
      addSignInfoToLetters: row.addSignInfoToLetters === 1,
      addElectronicSign: row.addElectronicSign === 1,
      emailMatchingForIncoming: row.emailMatchingForIncoming === 1,
      emailMatchingForYours: row.emailMatchingForYours === 1,
      encryptOutgoingLetters: row.encryptOutgoingLetters === 1,
      encryptOutgoingForMyself: row.encryptOutgoingForMyself === 1,
      inDecryptedForm: row.inDecryptedForm === 1,
      inEncryptedForm: row.inEncryptedForm === 1,
      eraseMailFromServer: row.eraseMailFromServer === 1,
    },
    mailAccountCommonParams: {
      imagesDisplay: row.imagesDisplay === 1,
      lettersGrouping: row.lettersGrouping === 1,
      markAsRead: row.markAsRead === 1,
      newLetterNotification: row.newLetterNotification === 1,
      noticeDelivery: Boolean(row.noticeDelivery),
      noticeRead: Boolean(row.noticeRead),
      hideReports: Boolean(row.hideReports),
      sendCancel: row.sendCancel ?? undefined,
      sendNoticeRead: row.sendNoticeRead ?? undefined,
    },
    mailAccountSignParams: parsed(row.signParams) ?? [],
    mailProcessingRules: params.mailProcessingRules ?? [],
    mailAccountMailings: params.mailingsSettings ?? [],
  };
}
