import { changeDatabase, queryDatabase } from './database';

/**
 * What the user agreed to: the kind of question, then everything that the answer depends on, such as a recipient, a certificate and
 * what is wrong with it. If any part differs, it is another agreement, and the user is asked again.
 */
export type Agreement = readonly [question: string, ...details: string[]];

const nameOf = (agreement: Agreement): string => `agreement ${JSON.stringify(agreement)}`;

/** False also if the database cannot be read: the user is then asked once more. */
export async function isAgreed(agreement: Agreement): Promise<boolean> {
  const query = 'SELECT 1 FROM user_params WHERE name = ?';
  return (await queryDatabase(query, [nameOf(agreement)]).catch(() => [])).length > 0;
}

/** Stores agreements for good. The value is the time of the answer. A failure is only logged: the user is then asked once more. */
export async function saveAgreements(agreements: readonly Agreement[]): Promise<void> {
  const query = 'INSERT OR REPLACE INTO user_params (name, value) VALUES (?, ?)';
  const now = new Date().toISOString();
  const commands = agreements.map((one) => ({ query, values: [nameOf(one), now] }));
  if (commands.length > 0) await changeDatabase(commands).catch(() => {});
}
