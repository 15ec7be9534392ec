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
import { numberIn } from './numberIn';
import { ownName, pathFromDn } from './paths';

const MARK = 'modifyTimeStamp';

/** RFC 4517, 3.3.13, in UTC. */
export const dateToLdapFormat = (date: Date): string =>
  `${date.toISOString().replace(/\D/g, '').slice(0, 14)}.0Z`;

type Asked = LdapProfile & { readonly possibleAttributes?: readonly string[] };

/**
 * Copies the people of a directory into the store, later only those who have changed since. Gives how many came. `tellCut`
 * hears when there are more.
 */
export async function synchronizeWithLdap(
  profile: Asked,
  tellCut?: (record: ErrorMsg) => void,
): Promise<number> {
  const { id } = profile;
  const wasStored = isStillSo(profile, PLACE);
  dataBase.updateLdapProfileUpdateDate(id);
  dataBase.noteLdapDownload(id);
  try {
    const count = await download(profile, tellCut);
    dataBase.setLdapSyncFailFlag(id, false);
    return count;
  } catch (error) {
    // Whoever has deleted or changed the address book meanwhile has nothing to hear of it.
    if (error === OUTDATED || (wasStored && !isStillSo(profile, PLACE))) return 0;
    dataBase.setLdapSyncFailFlag(id, true);
    throw error;
  }
}

const isStored = (profile: LdapProfile): boolean => isStillSo(profile, []);

/** What a changed book wants is asked for anew: the people of its earlier directory would stay in it. */
const OUTDATED = new Error('Настройки адресной книги изменены');

const PLACE = ['serverUrl', 'port', 'username'] as const;

/** The book may have been changed while its directory was being copied. */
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

async function download(profile: Asked, tellCut?: (record: ErrorMsg) => void): Promise<number> {
  const { id } = profile;
  const directory = await Directory.open(profile);
  try {
    const searchBase = profile.searchBase?.trim() || (await lookUpSearchBase(directory, profile));
    const rootPath = pathFromDn(searchBase, false);
    const began = dateToLdapFormat(new Date());
    const stored = dataBase.ldapGetModifyDate(rootPath, id);
    // One entry with a date in the future would hide all later changes: everything is copied once more then.
    const mark = stored > began ? '' : stored;
    const copyAll = (since: string) => copy(directory, { ...profile, searchBase }, since);
    const { found, newest, isCut } = await copyAll(mark).catch((error: Error) => {
      if (mark && isRefusedFilter(error)) return copyAll('');
      throw error;
    });
    // With a new mark, whoever is missing from a list that was cut would never be asked for again.
    if (isCut) {
      const record = cutRecord(profile, found.length);
      logger.info(record);
      tellCut?.(record);
    } else if (isWanted({ ...profile, searchBase })) {
      // Without a mark all were asked for: whoever is missing came before the book was changed.
      if (!stored) dataBase.ldapKeepOnly(found, id);
      // Nothing has come: this computer's clock, which may be ahead, says nothing about the directory's.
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
  // The book may lead to another directory by now, which has no such entry.
  if (isWanted(profile)) dataBase.updateLdapProfileSearchBase(profile.id, found);
  return found;
}

/** Stores page by page: the pictures of all people of a large firm would not fit into memory. */
async function copy(directory: Directory, profile: Asked & { readonly searchBase: string }, since: string) {
  const found: Pick<LdapEntry, 'dn' | 'path'>[] = [];
  let newest = '';
  let isCut = false;
  const pages = directory.search({
    base: profile.searchBase,
    filter: filterOf(profile.searchFilter, since),
    attributes: attributesOf(profile.possibleAttributes),
    limit: numberIn(profile.resultsCount),
  });
  for await (const page of pages) {
    const entries = page.entries.map(toLdapEntry);
    if (!isStored(profile)) throw new Error('Адресная книга удалена');
    if (!isWanted(profile)) throw OUTDATED;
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
  // Some directories work out the time of a change only when it is read, and search by another name.
  return since ? `(&${whole}(|(modifyTimestamp>=${since})(whenChanged>=${since})))` : whole;
}

const attributesOf = (asked: readonly string[] = ['*']): readonly string[] =>
  asked.some((name) => isMark(name)) ? asked : [...asked, MARK];

const isMark = (name: string): boolean => name.toLowerCase() === MARK.toLowerCase();

const readable = (value: string | Buffer): string | Buffer =>
  typeof value === 'string' ? limitCombiningMarks(value) : value;

/** Names that were asked for and are absent come as empty lists. */
function toLdapEntry({ dn, ...values }: Entry): LdapEntry {
  const attributes = Object.entries(values)
    .map(([type, value]) => ({ type, vals: [value].flat().map(readable) }))
    .filter(({ vals }) => vals.length > 0);
  const [name] = attributes.find(({ type }) => type.toLowerCase() === 'cn')?.vals ?? [];
  return { dn, cn: typeof name === 'string' ? name : ownName(dn), path: pathFromDn(dn, true), attributes };
}

/** The time of the newest change among the entries, in spite of its name. */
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
