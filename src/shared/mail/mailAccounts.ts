import type {
  MailAccountParams,
  MailAccountProfile,
  MailAccountRecord,
  MailSignature,
} from '../../types/mailAccount';
import type { SpecialFolderInfo } from '../../types/mailFolder';
import { getObjectEntries } from '../objects';
import { storedJson } from '../storedJson';

/**
 * After this many errors in a row (`errorCount`), syncs and other periodic jobs skip an account until the count is reset. Errors
 * other than a rejected login raise the count only to 2, so an unreachable server alone never has this effect.
 */
export const FAILURES_UNTIL_LEFT_OUT = 3;

/** How far back letters are fetched by default: three months, in seconds. */
export const USUAL_SYNC_PERIOD = 7_776_000;

export const isSkippedBySync = ({ mailAccountConnectionParams: params }: MailAccountRecord): boolean =>
  (params.errorCount ?? 0) >= FAILURES_UNTIL_LEFT_OUT;

type Folders = Readonly<Record<string, SpecialFolderInfo>>;

/**
 * Returns the special folders as they are stored, without pending changes. Folders that the user has switched off (`required` is
 * false) get the location "local".
 */
export const storedFolders = (folders: Folders): Folders =>
  Object.fromEntries(
    Object.entries(folders).map(([key, folder]) => [
      key,
      { ...folder, location: folder.required ? folder.location : 'local', changed: false },
    ]),
  );

type SafetyParams = MailAccountRecord['mailAccountSafetyParams'];
type CommonParams = NonNullable<MailAccountRecord['mailAccountCommonParams']>;

type SwitchIn<Part> = {
  [Name in keyof Part]-?: boolean extends Part[Name] ? Name : never;
}[keyof Part];

/** Names of the on/off settings for letters, and for delivery and read receipts. */
export type HandlingSwitch = SwitchIn<CommonParams>;

/** Names of switches, with the function that reads the stored number. Both conversions, to and from the row, use this list. */
type Switches<Name extends string> = Readonly<Record<Name, (stored: number | null) => boolean>>;

const isOne = (stored: number | null): boolean => stored === 1;

const SAFETY_SWITCHES: Switches<SwitchIn<SafetyParams>> = {
  addSignInfoToLetters: isOne,
  addElectronicSign: isOne,
  emailMatchingForIncoming: isOne,
  emailMatchingForYours: isOne,
  encryptOutgoingLetters: isOne,
  encryptOutgoingForMyself: isOne,
  inDecryptedForm: isOne,
  inEncryptedForm: isOne,
  eraseMailFromServer: isOne,
};

const COMMON_SWITCHES: Switches<HandlingSwitch> = {
  imagesDisplay: isOne,
  lettersGrouping: isOne,
  markAsRead: isOne,
  newLetterNotification: isOne,
  noticeDelivery: Boolean,
  noticeRead: Boolean,
  hideReports: Boolean,
};

const mapValues = <Name extends string, Value, Result>(
  record: Readonly<Record<Name, Value>>,
  map: (value: Value, name: Name) => Result,
) =>
  Object.fromEntries(getObjectEntries(record).map(([name, value]) => [name, map(value, name)])) as Record<
    Name,
    Result
  >;

const toNumbers = <Name extends string>(
  switches: Switches<Name>,
  part: { readonly [N in Name]?: boolean },
): Record<Name, number> => mapValues(switches, (_, name) => (part[name] ? 1 : 0));

const toBooleans = <Name extends string>(
  switches: Switches<Name>,
  row: Readonly<Record<Name, number | null>>,
): Record<Name, boolean> => mapValues(switches, (read, name) => read(row[name]));

const toPort = (port: string | undefined): number | null => {
  const number = Number.parseInt(port ?? '', 10);
  return Number.isNaN(number) ? null : number;
};

/**
 * Converts an account from the form of the window to its row, with null for missing texts and ports. `photo` and `inactive` are
 * not part of the form.
 */
export function fillProfileFromAccount(
  account: MailAccountRecord,
): Omit<MailAccountProfile, 'id' | 'photo' | 'inactive'> & { readonly id?: number } {
  const connection = account.mailAccountConnectionParams;
  const safety = account.mailAccountSafetyParams;
  const common = account.mailAccountCommonParams ?? {};
  const { incoming, outgoing } = connection;
  const otherParams: MailAccountParams = {
    mailProcessingRules: account.mailProcessingRules,
    mailingsSettings: account.mailAccountMailings,
    mailDefaultFolders: storedFolders(connection.mailFolders ?? {}),
    capabilityCreateSpecialUse: connection.capabilityCreateSpecialUse,
  };
  return {
    ...('id' in account && { id: account.id }),
    email: connection.mail,
    login: connection.login ?? null,
    password: connection.password ?? null,
    name: connection.name ?? null,
    syncPeriod: connection.syncPeriod ?? USUAL_SYNC_PERIOD,
    errorCount: connection.errorCount || 0,
    incomeProtocol: incoming.protocol === 'pop' ? 'pop' : 'imap',
    imapServer: incoming.server ?? null,
    imapPort: toPort(incoming.port),
    imapConnectionType: incoming.encryption ?? null,
    smtpServer: outgoing.server ?? null,
    smtpPort: toPort(outgoing.port),
    smtpConnectionType: outgoing.encryption ?? null,
    // Apostrophes are removed from stored certificates, as in earlier versions: "Д'Арк" becomes "ДАрк".
    certificate: safety.certificate ? storedJson(safety.certificate).replaceAll("'", '') : null,
    ...toNumbers(SAFETY_SWITCHES, safety),
    ...toNumbers(COMMON_SWITCHES, common),
    sendCancel: common.sendCancel ?? null,
    sendNoticeRead: common.sendNoticeRead ?? null,
    signParams: JSON.stringify(account.mailAccountSignParams ?? []),
    otherParams: JSON.stringify(otherParams),
  };
}

/**
 * Converts rows to accounts for the form of the window. Throws if a column contains invalid JSON, or else saving the form would
 * overwrite its data.
 */
export const fillAccountFromProfile = (rows: readonly MailAccountProfile[]): MailAccountRecord[] =>
  rows.map(toAccount);

const parsed = <T>(text: string | null): T | undefined => (text ? (JSON.parse(text) as T) : undefined);

/** Returns the mail signatures of an account. If there are none, earlier versions may have stored something else than a list. */
export function signaturesIn({ signParams }: Pick<MailAccountProfile, 'signParams'>): MailSignature[] {
  const stored = parsed<unknown>(signParams);
  return Array.isArray(stored) ? (stored as MailSignature[]) : [];
}

function toAccount(row: MailAccountProfile): MailAccountRecord {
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
      ...toBooleans(SAFETY_SWITCHES, row),
    },
    mailAccountCommonParams: {
      ...toBooleans(COMMON_SWITCHES, row),
      sendCancel: row.sendCancel ?? undefined,
      sendNoticeRead: row.sendNoticeRead ?? undefined,
    },
    mailAccountSignParams: signaturesIn(row),
    mailProcessingRules: params.mailProcessingRules ?? [],
    mailAccountMailings: params.mailingsSettings ?? [],
  };
}
