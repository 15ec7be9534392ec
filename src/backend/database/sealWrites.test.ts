/*
 * Checks the text that `sealWrites` returns, without running any SQL. One table pairs statements
 * with their exact result, including two that must come back unchanged; the other lists forms that
 * must raise an error.
 */
import { expect, it } from 'vitest';
import { sealWrites } from './sealWrites';

// A comma inside parentheses or a string must not split a value, and `SET` inside a string is no
// keyword. Without a column list, positions follow `TABLES`, so `(1, ?)` seals the second value as
// `profile`.
it.each([
  [
    'INSERT OR REPLACE INTO ldap_connection_params ("id", "password", name) VALUES (?, ?, ?)',
    'INSERT OR REPLACE INTO ldap_connection_params ("id", "password", name) VALUES (?, seal_text(?), ?)',
  ],
  [
    `insert into main."MailAccount" (password, "from") values (coalesce(@a, ','), 1), (?, 2)`,
    `insert into main."MailAccount" (password, "from") values (seal_text(coalesce(@a, ',')), 1), (seal_text(?), 2)`,
  ],
  ['INSERT INTO sign_profiles VALUES (1, ?)', 'INSERT INTO sign_profiles VALUES (1, seal_profile(?))'],
  [
    `UPDATE OR IGNORE MailAccount SET name = 'SET password = 1', password = @p WHERE id = 1`,
    `UPDATE OR IGNORE MailAccount SET name = 'SET password = 1', password = seal_text(@p) WHERE id = 1`,
  ],
  [
    'INSERT INTO sign_profiles (id, profile) VALUES (1, @p) ON CONFLICT (id) DO UPDATE SET profile = excluded.profile',
    'INSERT INTO sign_profiles (id, profile) VALUES (1, seal_profile(@p)) ON CONFLICT (id) DO UPDATE SET profile = seal_profile(excluded.profile)',
  ],
  ['UPDATE MailAccount SET errorCount = 0', 'UPDATE MailAccount SET errorCount = 0'],
  ['SELECT password FROM MailAccount', 'SELECT password FROM MailAccount'],
])('%s', (statement, sealed) => expect(sealWrites(statement)).toBe(sealed));

// Here values cannot be paired with columns: no `VALUES`, a parenthesised assignment, and one
// value for two names.
it.each([
  'INSERT INTO MailAccount (password) SELECT ?',
  'UPDATE MailAccount SET (name, password) = (?, ?)',
  'INSERT INTO MailAccount (name, password) VALUES (?)',
])('refuses what it cannot seal: %s', (statement) =>
  expect(() => sealWrites(statement)).toThrow('sealed column'),
);
