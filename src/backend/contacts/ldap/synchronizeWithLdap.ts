import { type Entry, FilterParser } from 'ldapts';
import { limitCombiningMarks } from '../../../../platform/text/limitCombiningMarks';
import { LDAP_DEFAULT_FILTER } from '../../../constants/addressBooks';
import { SECTION } from '../../../constants/sections';
import type { LdapEntry, LdapProfile } from '../../../types/contacts';
import type { ErrorMsg } from '../../../types/errors';
import { failure } from '../../failure';
import { logger } from '../../journal';
import { dataBase } from '../../singletons';
import { Directory, isRefusedFilter } from './Directory';
import { parseIntOrZero } from './parseIntOrZero';
import { ownName, pathFromDn } from './paths';

const MARK = 'modifyTimeStamp';

/** Formats a date as LDAP does, in UTC (RFC 4517, 3.3.13). */
export const dateToLdapFormat = (date: Date): string =>
  `${date.toISOString().replace(/\D/g, '').slice(0, 14)}.0Z`;

type Asked = LdapProfile & { readonly possibleAttributes?: readonly string[] };

/**
 * Copies the people of a directory into the database; later calls copy only those changed since. Returns how many were received.
 * `onIncomplete` is called if the directory has more than were received.
 */
export async function synchronizeWithLdap(
  profile: Asked,
  onIncomplete?: (record: ErrorMsg) => void,
): Promise<number> {
  const { id } = profile;
  const wasStored = isStillSo(profile, PLACE);
  dataBase.updateLdapProfileUpdateDate(id);
  dataBase.markLdapSyncUnfinished(id);
  try {
    const count = await download(profile, onIncomplete);
    dataBase.setLdapSyncFailFlag(id, false);
    return count;
  } catch (error) {
    // Ignore the error if the user has deleted the address book or changed its server or user name during the download.
    if (error === SETTINGS_CHANGED || (wasStored && !isStillSo(profile, PLACE))) return 0;
    dataBase.setLdapSyncFailFlag(id, true);
    throw error;
  }
}

const isStored = (profile: LdapProfile): boolean => isStillSo(profile, []);

/**
 * Thrown to end a download if the user changes the address book's settings. Otherwise people of the earlier directory would be
 * stored.
 */
const SETTINGS_CHANGED = new Error('Настройки адресной книги изменены');

const PLACE = ['serverUrl', 'port', 'username'] as const;

/** Whether the address book still has the settings that the download began with. */
const isWanted = (profile: LdapProfile): boolean =>
  isStillSo(profile, [...PLACE, 'searchBase', 'searchFilter']);

function isStillSo(
  profile: LdapProfile,
  names: readonly ((typeof PLACE)[number] | 'searchBase' | 'searchFilter')[],
): boolean {
  const now = dataBase.getAllLdapProfiles().find(({ id }) => id === profile.id);
  return (
    now !== undefined && names.every((name) => (now[name] ?? '').trim() === (profile[name] ?? '').trim())
  );
}

async function download(profile: Asked, onIncomplete?: (record: ErrorMsg) => void): Promise<number> {
  const { id } = profile;
  const directory = await Directory.open(profile);
  try {
    const searchBase = profile.searchBase?.trim() || (await lookUpSearchBase(directory, profile));
    const rootPath = pathFromDn(searchBase, false);
    const began = dateToLdapFormat(new Date());
    const stored = dataBase.ldapGetModifyDate(rootPath, id);
    // The stored time may be in the future if an entry has a wrong date. It would hide all later changes, so copy everything
    // again.
    const mark = stored > began ? '' : stored;
    const copyAll = (since: string) => copy(directory, { ...profile, searchBase }, since);
    const { found, newest, isCut } = await copyAll(mark).catch((error: Error) => {
      if (mark && isRefusedFilter(error)) return copyAll('');
      throw error;
    });
    // If entries are missing, keep the stored time. With a new one, these entries would never be requested again.
    if (isCut) {
      const record = cutRecord(profile, found.length);
      logger.info(record);
      onIncomplete?.(record);
    } else if (isWanted({ ...profile, searchBase })) {
      // Without a stored time, all people were requested. Delete stored contacts that are not among them: they are from before
      // the user changed the settings.
      if (!stored) dataBase.deleteOtherLdapContacts(found, id);
      // If no entries came, keep the stored time, because the local clock may be ahead of the directory's.
      const next = newest || mark || began;
      dataBase.ldapSetModifyDate(rootPath, next > began ? began : next, id);
    }
    return found.length;
  } finally {
    await directory.close();
  }
}

async function lookUpSearchBase(directory: Directory, profile: LdapProfile): Promise<string> {
  const found = await directory.findRoot();
  if (!found) throw new Error('Can not find LDAP search base');
  // Do not store the search base if the user has set another server meanwhile, where it does not exist.
  if (isWanted(profile)) dataBase.updateLdapProfileSearchBase(profile.id, found);
  return found;
}

/** Stores each page as it comes, because the photos of all people of a large company would not fit into memory. */
async function copy(directory: Directory, profile: Asked & { readonly searchBase: string }, since: string) {
  const found: Pick<LdapEntry, 'dn' | 'path'>[] = [];
  let newest = '';
  let isCut = false;
  const pages = directory.search({
    base: profile.searchBase,
    filter: filterOf(profile.searchFilter, since),
    attributes: attributesOf(profile.possibleAttributes),
    limit: parseIntOrZero(profile.resultsCount),
  });
  for await (const page of pages) {
    const entries = page.entries.map(toLdapEntry);
    if (!isStored(profile)) throw new Error('Адресная книга удалена');
    if (!isWanted(profile)) throw SETTINGS_CHANGED;
    dataBase.ldapUpdateContacts(entries, profile.id);
    const date = findOldestModifyDate(entries);
    if (date > newest) newest = date;
    for (const { dn, path } of entries) found.push({ dn, path });
    isCut ||= page.isCut;
  }
  return { found, newest, isCut };
}

function filterOf(typed: string | null, since: string): string {
  const filter = typed?.trim() || LDAP_DEFAULT_FILTER;
  const whole = filter.startsWith('(') ? filter : `(${filter})`;
  try {
    FilterParser.parseString(whole);
  } catch (cause) {
    throw new Error('Фильтр поиска записан с ошибкой', { cause });
  }
  // Some directories compute `modifyTimestamp` only when an entry is read, and cannot search by it. They have `whenChanged`.
  return since ? `(&${whole}(|(modifyTimestamp>=${since})(whenChanged>=${since})))` : whole;
}

const attributesOf = (asked: readonly string[] = ['*']): readonly string[] =>
  asked.some((name) => isMark(name)) ? asked : [...asked, MARK];

const isMark = (name: string): boolean => name.toLowerCase() === MARK.toLowerCase();

const readable = (value: string | Buffer): string | Buffer =>
  typeof value === 'string' ? limitCombiningMarks(value) : value;

/** Leaves out empty attributes: the client adds an empty list for each requested attribute that the entry lacks. */
function toLdapEntry({ dn, ...values }: Entry): LdapEntry {
  const attributes = Object.entries(values)
    .map(([type, value]) => ({ type, vals: [value].flat().map(readable) }))
    .filter(({ vals }) => vals.length > 0);
  const [name] = attributes.find(({ type }) => type.toLowerCase() === 'cn')?.vals ?? [];
  return { dn, cn: typeof name === 'string' ? name : ownName(dn), path: pathFromDn(dn, true), attributes };
}

/** Returns the time of the newest change among the entries, despite the function's name. */
export function findOldestModifyDate(entries: readonly LdapEntry[]): string {
  const dates = entries.flatMap(({ attributes }) => attributes.find(({ type }) => isMark(type))?.vals ?? []);
  return dates.map(String).reduce((newest, date) => (date > newest ? date : newest), '');
}

const cutRecord = ({ name }: LdapProfile, count: number): ErrorMsg =>
  failure({
    title: `Из каталога ${name} получены не все контакты`,
    text: `Получено ${count}: больше не дают настройки адресной книги или сервер`,
    service: SECTION.contacts,
    operation: 'LDAP',
  });
