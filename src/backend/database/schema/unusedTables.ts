import type { Tables } from './table';

/** Tables whose data the window does not show. They are part of the file format. */
export const UNUSED_TABLES = {
  tblContact: {
    columns: {
      id: 'INTEGER NOT NULL PRIMARY KEY',
      fullname: 'VARCHAR(500)',
      name: 'VARCHAR(150)',
      surname: 'VARCHAR(150)',
      patronymic: 'VARCHAR(150)',
      photo: 'VARCHAR(102400)',
      birthday: 'DATE',
      title: 'VARCHAR(50)',
      role: 'VARCHAR(50)',
      organization: 'VARCHAR(500)',
      categories: 'VARCHAR(500)',
      note: 'VARCHAR(512)',
      prodId: 'VARCHAR(50)',
      rev: 'DATE',
      key: 'VARCHAR(50)',
    },
  },
  tblAddress: {
    columns: {
      idAddr: 'INTEGER NOT NULL PRIMARY KEY',
      contactId: 'INTEGER REFERENCES "tblContact" ("id")',
      type: 'VARCHAR(50)',
      address: 'VARCHAR(512)',
    },
  },
  tblEmail: {
    columns: {
      idEml: 'INTEGER NOT NULL PRIMARY KEY',
      contactId: 'INTEGER REFERENCES "tblContact" ("id")',
      type: 'VARCHAR(50)',
      email: 'VARCHAR(50)',
    },
  },
  tblTelephone: {
    columns: {
      idTel: 'INTEGER NOT NULL PRIMARY KEY',
      contactId: 'INTEGER REFERENCES "tblContact" ("id")',
      type: 'VARCHAR(50)',
      number: 'VARCHAR(20)',
    },
  },
  tblCertificate: {
    columns: { idCrt: 'INTEGER NOT NULL PRIMARY KEY', contactID: 'INTEGER', certificate: 'VARCHAR(512)' },
  },
  tblLoggingLevel: { columns: { id: 'INTEGER', level: 'VARCHAR(30)' } },
  tblOperationType: { columns: { id: 'INTEGER', type: 'VARCHAR(50)' } },
  tblOperation: { columns: { id: 'INTEGER', operation: 'VARCHAR(50)' } },
  tblJournal: {
    columns: {
      id: 'INTEGER',
      date: 'DATE',
      typeId: 'INTEGER REFERENCES "tblOperationType" ("id")',
      profileId: 'INTEGER',
      username: 'VARCHAR(50)',
      levelId: 'INTEGER REFERENCES "tblLoggingLevel" ("id")',
      message: 'VARCHAR(512)',
      operationId: 'INTEGER REFERENCES "tblOperation" ("id")',
      description: 'VARCHAR(512)',
    },
  },
  dss_profiles: {
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      name: 'TEXT',
      authServer: 'TEXT',
      documentServer: 'TEXT',
      server: 'TEXT',
      login: 'TEXT',
      password: 'TEXT',
      token: 'TEXT',
      refId: 'TEXT',
      isDss2: 'INTEGER',
    },
  },
  dss_certificates: {
    columns: {
      id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
      dssProfileId: 'INTEGER REFERENCES "dss_profiles" ("id") ON DELETE CASCADE',
      dssCertificateId: 'TEXT',
      x509: 'TEXT',
      hasPin: 'INTEGER',
      issuerName: 'TEXT',
      serialNumber: 'TEXT',
    },
  },
} as const satisfies Tables;

/**
 * `tblJournal` refers to ids that are not declared as keys. Without these unique indexes, `PRAGMA foreign_key_check` fails. If an
 * older file has duplicate ids, the indexes cannot be created, and the program works without them.
 */
export const JOURNAL_KEYS = ['tblLoggingLevel', 'tblOperationType', 'tblOperation'].map(
  (table) => `CREATE UNIQUE INDEX IF NOT EXISTS ${table}_key ON ${table} (id)`,
);
