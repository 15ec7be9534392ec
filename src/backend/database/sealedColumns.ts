import type { Secrets } from '../secrets';

type Change = (text: string) => string;

/** Applies `change` to each proxy password in the JSON text of a sign profile. All other text stays the same. */
const inProxyPasswords =
  (change: Change): Change =>
  (json) =>
    json.replace(
      /("proxyPassword"\s*:\s*)("(?:[^"\\]|\\.)*")/g,
      (_, key: string, value: string) => key + JSON.stringify(change(JSON.parse(value) as string)),
    );

/** Which part of a column's text is secret: all of it, or the proxy passwords of a sign profile. */
const WAYS = {
  seal_text: (change: Change): Change => change,
  seal_profile: inProxyPasswords,
} as const;

/** Name of the SQL function that seals the values of a column. */
export type SealFunctionName = keyof typeof WAYS;

/** Columns with secrets, by table. All names are in lower case, because SQL ignores case. */
export const SEALED_COLUMNS: Readonly<Record<string, Readonly<Record<string, SealFunctionName>>>> = {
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

export const createSealFunctions = ({ seal }: Secrets): [SealFunctionName, Cell][] =>
  Object.entries(WAYS).map(([name, way]) => [name as SealFunctionName, ofTexts(way(seal))]);

interface ResultColumn {
  readonly name: string;
  readonly column: string | null;
  readonly table: string | null;
}

/** Returns a function that opens the sealed values of a row, or undefined if none of the columns is sealed. */
export function createRowOpener(columns: readonly ResultColumn[], { open }: Secrets) {
  const openText: Change = (text) => {
    try {
      return open(text);
    } catch {
      // The key is lost, so the user has to enter the password again.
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
