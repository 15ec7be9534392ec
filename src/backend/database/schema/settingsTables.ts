import type { Tables } from './table';

export const SETTINGS_TABLES = {
  user_params: { columns: { name: 'TEXT UNIQUE', value: 'TEXT' } },
  journal_params: { columns: { maxsize: 'INTEGER', level: 'TEXT' } },
  TrustedService: {
    columns: {
      id: 'INTEGER NOT NULL UNIQUE PRIMARY KEY AUTOINCREMENT',
      name: 'TEXT NOT NULL UNIQUE',
      certificateX509: 'TEXT',
      diagnosticBackgroundMode: 'INTEGER NOT NULL',
      verifySignBackgroundMode: 'INTEGER NOT NULL',
      signCertificate: 'TEXT',
      archivedCopy: 'INTEGER NOT NULL',
    },
  },
  /** The certificate chain that the server of a service sent last, with the result of its check. */
  TrustedServiceChain: {
    columns: {
      serviceId: 'INTEGER NOT NULL PRIMARY KEY REFERENCES "TrustedService" ("id") ON DELETE CASCADE',
      chain: 'TEXT NOT NULL',
    },
  },
  sign_profiles: { columns: { id: 'INTEGER PRIMARY KEY AUTOINCREMENT', profile: 'TEXT' } },
  /** Letters that are being written, so that they survive a crash. */
  unfinished_letters: { columns: { key: 'TEXT NOT NULL UNIQUE', letter: 'TEXT' } },
  /**
   * Attachments and quoted text of unfinished letters, in parts. The old parts are used until all new ones are stored
   * (`isWhole`).
   */
  UnfinishedEnclosed: {
    columns: {
      key: 'TEXT NOT NULL REFERENCES "unfinished_letters" ("key") ON DELETE CASCADE',
      part: 'INTEGER NOT NULL',
      text: 'TEXT NOT NULL',
      isWhole: 'INTEGER NOT NULL DEFAULT 0',
    },
    indexes: { unfinishedenclosed_by_key: ['key', 'isWhole', 'part'] },
  },
} as const satisfies Tables;
