import type { Secrets } from '../secrets';

type Change = (text: string) => string;

/** Applies the change to each proxy password inside the JSON text of a sign profile; the rest stays byte for byte. */
const inProxyPasswords =
  (change: Change): Change =>
  (json) =>
    json.replace(
      /("proxyPassword"\s*:\s*)("(?:[^"\\]|\\.)*")/g,
      (_, key: string, value: string) => key + JSON.stringify(change(JSON.parse(value) as string)),
    );

/** How the secrets of a column are found in its text. */
const WAYS = {
  seal_text: (change: Change): Change => change,
  seal_profile: inProxyPasswords,
} as const;

/** The names are also those of the functions that seal values inside a statement. */
export type Way = keyof typeof WAYS;

/** Table and column to the way in which it is sealed; lower case, as the language ignores it. */
export const SEALED_COLUMNS: Readonly<Record<string, Readonly<Record<string, Way>>>> = {
  mailaccount: { password: 'seal_text' },
  ldap_connection_params: { password: 'seal_text' },
  carddavaccount: { password: 'seal_text' },
  dss_profiles: { password: 'seal_text', token: 'seal_text' },
  sign_profiles: { profile: 'seal_profile' },
  unfinished_letters: { letter: 'seal_text' },
  unfinishedenclosed: { text: 'seal_text' },
};

type Cell = (value: unknown) => unknown;
const ofTexts =
  (change: Change): Cell =>
  (value) =>
    typeof value === 'string' ? change(value) : value;

export const sealingFunctions = ({ seal }: Secrets): [Way, Cell][] =>
  Object.entries(WAYS).map(([name, way]) => [name as Way, ofTexts(way(seal))]);

interface ResultColumn {
  readonly name: string;
  readonly column: string | null;
  readonly table: string | null;
}

/** The change that a row of these columns needs before a caller may read it; none for most statements. */
export function openerOf(columns: readonly ResultColumn[], { open }: Secrets) {
  const openText: Change = (text) => {
    try {
      return open(text);
    } catch {
      // Sealed under a key that is gone: the user types the password again.
      console.error('A stored password cannot be opened with the present key file');
      return '';
    }
  };
  const sealed = columns.flatMap(({ name, column, table }) => {
    const way = SEALED_COLUMNS[table?.toLowerCase() ?? '']?.[column?.toLowerCase() ?? ''];
    return way ? [{ name, openCell: ofTexts(WAYS[way](openText)) }] : [];
  });
  if (sealed.length === 0) return undefined;
  return (row: Record<string, unknown>): Record<string, unknown> => ({
    ...row,
    ...Object.fromEntries(sealed.map(({ name, openCell }) => [name, openCell(row[name])])),
  });
}
