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
  /** The certificates that the server of a service has shown last, and whether they have passed the check. */
  TrustedServiceChain: {
    columns: {
      serviceId: 'INTEGER NOT NULL PRIMARY KEY REFERENCES "TrustedService" ("id") ON DELETE CASCADE',
      chain: 'TEXT NOT NULL',
    },
  },
  sign_profiles: { columns: { id: 'INTEGER PRIMARY KEY AUTOINCREMENT', profile: 'TEXT' } },
  /** Letters that are just being written: what a sudden end of the program would take otherwise. */
  unfinished_letters: { columns: { key: 'TEXT NOT NULL UNIQUE', letter: 'TEXT' } },
  /** Their files and what they quote, in parts. Those of an earlier state count until the last one of the next has come. */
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
