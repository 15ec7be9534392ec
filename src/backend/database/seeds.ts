/*
 * Stores the starting rows of a database: a sign profile, the journal settings and the connection
 * types. Each seed joins a query that detects its rows with the commands that write them, and
 * `insertSeeds` runs the commands only where the query finds nothing.
 */
import { ConnectionType } from '../../constants';
import { emptyTimestampSettings } from '../../shared/certificates/emptyTimestampSettings';
import { hasRow } from './statements';
import type { Command, Store } from './Store';

/**
 * Saved as JSON text in a single column, so a changed default reaches only databases in which
 * profile 1 is missing.
 */
const DEFAULT_SIGN_PROFILE = {
  profileName: 'Профиль #1',
  signatureStandard: 'CMS',
  signatureEncoding: 'DER',
  signatureExtension: 'sig',
  signType: 'attached',
  fileEncoding: 'DER',
  encryptionAlgorithm: 'ZODE_28147',
  operationSign: false,
  operationArchiving: false,
  operationEncryption: false,
  operationSave: false,
  operationCopy: false,
  deleteSourceFiles: false,
  sepatateArchivesForSignResults: false,
  settingsCMS: emptyTimestampSettings(),
  settingsCAdES: { ...emptyTimestampSettings(), timestampOnSign: true },
  selectedPath: '',
  profileSaved: false,
  selectedCertificateOfSign: {},
  selectedCertificatesOfEncryption: [],
};

interface Seed {
  /** Query that returns a row if the seed is already stored. */
  readonly present: string;
  readonly commands: readonly Command[];
}

const connectionType = (type: ConnectionType, description: string): Command => ({
  text: 'INSERT INTO ConnectionType (type, description) VALUES (?, ?)',
  values: [String(type), description],
});

/**
 * The first two seeds look for row 1 itself. The last accepts any row: if one connection type of
 * three is left, the other two are not added again.
 */
const SEEDS: readonly Seed[] = [
  {
    present: 'SELECT 1 FROM sign_profiles WHERE id = 1',
    commands: [
      {
        text: 'INSERT INTO sign_profiles (id, profile) VALUES (1, ?)',
        values: [JSON.stringify(DEFAULT_SIGN_PROFILE)],
      },
    ],
  },
  {
    present: 'SELECT 1 FROM journal_params WHERE rowid = 1',
    commands: [{ text: `INSERT INTO journal_params (rowid, maxsize, level) VALUES (1, 64, 'info')` }],
  },
  {
    present: 'SELECT 1 FROM ConnectionType LIMIT 1',
    commands: [
      connectionType(ConnectionType.ConnectionTypeClear, 'Open connection'),
      connectionType(ConnectionType.ConnectionTypeStartTLS, 'Start TLS'),
      connectionType(ConnectionType.ConnectionTypeTLS, 'TLS'),
    ],
  },
];

/** Inserts the rows that a new database starts with, also if the user has deleted them. Existing rows are not changed. */
export function insertSeeds(store: Store): void {
  // All queries run before the first insert, so no seed can affect whether another counts as
  // missing.
  const missing = SEEDS.filter(({ present }) => !hasRow(store, present));
  if (missing.length > 0) store.run(missing.flatMap(({ commands }) => commands));
}
