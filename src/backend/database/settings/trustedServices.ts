/*
 * Keeps web services in `TrustedService`, and the certificate chain of the last connection in
 * `TrustedServiceChain`. Saving finds the row by id or name, turns the record into columns and
 * writes both tables in one transaction. Reading joins the tables and decides for each service
 * whether the stored chain still belongs to its certificate or the certificate has to be checked
 * again. Lookups by origin compare it with the name of the service.
 */
import { SECTION } from '../../../constants/sections';
import { storedJson } from '../../../shared/storedJson';
import type { PkiItem } from '../../../types/pkiItem';
import type { TrustedServiceRecord } from '../../../types/trustedService';
import { asErrorMsg } from '../../failure';
import type { Row } from '../schema';
import { saveRow } from '../statements';
import type { RunResult, Store } from '../Store';

const SERVER_AUTHENTICATION = '1.3.6.1.5.5.7.3.1';
const NOT_FOR_SERVERS = { status: false, reason: 'Сертификат не предназначен для серверов' };
const SWITCHES = ['archivedCopy', 'diagnosticBackgroundMode', 'verifySignBackgroundMode'] as const;
type Switch = (typeof SWITCHES)[number];

const SAVING = { service: SECTION.program, operation: 'Сохранение в базу данных' };
const READING = { service: SECTION.program, operation: 'Получение из базы данных' };
const NOT_SAVED = 'Не удалось сохранить доверенный сервис';

/**
 * Adds a service, or updates the one with the same id or name. Fields that the record does not have are not changed. If a service
 * gets the name of another one, the other one is deleted.
 */
export function saveTrustedService(store: Store, service: TrustedServiceRecord): Required<RunResult> {
  // A missing id is bound as NULL, and `id = NULL` is true for no row, so such a record is found
  // by name alone.
  const { id = null, name } = service;
  try {
    return store.transaction(() => {
      // If one row has the id and another the name, the sort puts the row with the id first, and
      // that one is kept.
      const known = store.row<{ id: number }>(
        'SELECT id FROM TrustedService WHERE id = @id OR name = @name ORDER BY id = @id DESC',
        { id, name },
      );
      // Must come before `saveRow`, or two rows would have the new name at once.
      if (known) store.run('DELETE FROM TrustedService WHERE name = ? AND id <> ?', name, known.id);
      // The order decides which value wins: a new service starts with its switches off, the record
      // overrides that, and the id of a known row overrides the record's own. An update leaves out
      // `ALL_OFF`, as it would turn off switches that the record does not mention.
      const row = { ...(!known && ALL_OFF), ...toRow(service), ...known };
      const lastInsertRowid = saveRow(store, 'TrustedService', row);
      // Without a new chain the old one stays, even if the certificate has changed. `toRecord`
      // then notices that they do not match.
      if (service.chain) {
        const chain = storedJson(service.chain);
        store.run('INSERT OR REPLACE INTO TrustedServiceChain VALUES (?, ?)', lastInsertRowid, chain);
      }
      return { changes: 1, lastInsertRowid };
    });
  } catch (error) {
    throw asErrorMsg(error, 'saveTrustedService', { title: NOT_SAVED, ...SAVING });
  }
}

const ALL_OFF = { archivedCopy: 0, diagnosticBackgroundMode: 0, verifySignBackgroundMode: 0 };

/** Returns columns for the fields that the record has. */
function toRow({ certificate, certificateX509, signCertificate, ...service }: TrustedServiceRecord): {
  id?: number;
} {
  const pem = certificate?.x509 ?? certificateX509;
  // Only undefined is dropped, so null and false are written. An empty `signCertificate` becomes
  // null and thereby clears the column.
  return Object.fromEntries(
    Object.entries({
      id: service.id,
      name: service.name,
      certificateX509: pem,
      signCertificate: signCertificate && orNone(signCertificate) && storedJson(signCertificate),
      archivedCopy: service.archivedCopy,
      diagnosticBackgroundMode: service.diagnosticBackgroundMode,
      verifySignBackgroundMode: service.verifySignBackgroundMode,
    }).filter(([, value]) => value !== undefined),
  );
}

export async function getTrustedService(store: Store): Promise<TrustedServiceRecord[]> {
  try {
    const rows = store.rows<StoredService>(
      'SELECT * FROM TrustedService LEFT JOIN TrustedServiceChain ON serviceId = id ORDER BY id',
    );
    // The `await` keeps a rejection inside this `try`. One unreadable certificate does not reject
    // the whole list, since `describe` returns undefined for it.
    return await Promise.all(rows.map((row) => toRecord(store, row)));
  } catch (error) {
    throw asErrorMsg(error, 'getTrustedService', {
      title: 'Не удалось получить доверенные сервисы',
      ...READING,
    });
  }
}

type StoredService = Row<'TrustedService'> & Partial<Row<'TrustedServiceChain'>>;

async function toRecord(store: Store, row: StoredService): Promise<TrustedServiceRecord> {
  const [own, ...issuers] = parseChain(row.chain);
  const isShown = own && own.x509 === row.certificateX509;
  // It is not stored why the last connection found the certificate invalid, so check it again with the user's certificate store.
  // If no connection has shown this certificate yet, this check also decides whether it is valid.
  const known = isShown && own.status ? undefined : await describe(store, row.certificateX509);
  // The status from the last connection is kept even if the new check disagrees; only the reason
  // comes from that check. `forServers` still turns true into false if the usage for servers is
  // missing.
  const certificate = isShown ? forServers({ ...own, reason: known?.reason }) : known;
  return {
    id: row.id,
    name: row.name,
    certificateX509: row.certificateX509 ?? undefined,
    ...(certificate && { certificate, chain: [certificate, ...(isShown ? issuers : [])] }),
    signCertificate: parseItem(row.signCertificate),
    archivedCopy: !!row.archivedCopy,
    diagnosticBackgroundMode: !!row.diagnosticBackgroundMode,
    verifySignBackgroundMode: !!row.verifySignBackgroundMode,
  };
}

/** An empty record means no certificate. */
const orNone = (item: PkiItem | null): PkiItem | null => (item && Object.keys(item).length > 0 ? item : null);

/**
 * A missing or unreadable chain gives an empty list, so the certificate is checked again and the
 * listing does not fail.
 */
function parseChain(json: string | null = null): PkiItem[] {
  try {
    const chain = JSON.parse(json ?? '[]') as unknown;
    return Array.isArray(chain) ? (chain as PkiItem[]) : [];
  } catch {
    return [];
  }
}

function parseItem(json: string | null): PkiItem | null {
  try {
    return orNone(JSON.parse(json ?? 'null') as PkiItem | null);
  } catch {
    return null;
  }
}

const forServers = (item: PkiItem): PkiItem =>
  item.eku?.includes(SERVER_AUTHENTICATION) ? item : { ...item, ...NOT_FOR_SERVERS };

/** Returns undefined for an unreadable certificate, so that the services are still listed and this one can be removed. */
async function describe(store: Store, x509: string | null): Promise<PkiItem | undefined> {
  if (!x509) return undefined;
  try {
    const item = await store.describeCertificate(x509);
    return item && forServers({ ...item, x509 });
  } catch (error) {
    console.error('getTrustedService: ', error);
    return undefined;
  }
}

export function removeTrustedService(store: Store, id: number): Required<RunResult> {
  try {
    return store.run('DELETE FROM TrustedService WHERE id = ?', id);
  } catch (error) {
    throw asErrorMsg(error, 'removeTrustedService', { title: NOT_SAVED, ...SAVING });
  }
}

const serviceOf = (store: Store, origin: string): Row<'TrustedService'> | undefined =>
  store.executeQuery<Row<'TrustedService'>>('SELECT * FROM TrustedService WHERE name = ?', false, origin)[0];

/**
 * Gives '' both for an unknown service and for one without a certificate.
 */
export const certificateByTrustedService = (store: Store, origin: string): string =>
  serviceOf(store, origin)?.certificateX509 ?? '';

/**
 * The column is compared with `SWITCHES` first, so that nothing else in the row can be asked for.
 */
export const getPropByNameTrastedService = (store: Store, origin: string, column: string): boolean =>
  SWITCHES.includes(column as Switch) && !!serviceOf(store, origin)?.[column as Switch];
