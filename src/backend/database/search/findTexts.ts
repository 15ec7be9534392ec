import { setImmediate as nextTurn } from 'node:timers/promises';
import { getEmail } from '../../../shared/mail/addresses';
import { foldText } from '../../../shared/text/foldText';
import type { Store } from '../Store';
import { SEARCHED_COLUMNS, searchedText, type SearchedRow, type SearchedText } from './searchedText';

/** A letter matches if one of `columns` contains `text`, or if it is from or to one of `people`. */
export interface TextCondition {
  readonly text: string;
  readonly columns: readonly (keyof SearchedText)[];
  readonly people?: { readonly column: 'from' | 'to'; readonly addresses: ReadonlySet<string> };
}

/** An SQL condition and the values of its parameters. */
interface Condition {
  readonly text: string;
  readonly values: Readonly<Record<string, string>>;
}

/** Converts search conditions to SQL conditions on `Preview`. */
export async function findTexts(store: Store, conditions: readonly TextCondition[]): Promise<Condition[]> {
  if (conditions.length === 0) return [];
  const unindexed = await searchUnindexed(store, conditions);
  return conditions.map(({ text, columns, people }, number) => {
    const authors = people?.addresses.size ? findAuthors(store, people) : [];
    const sources = [
      `SELECT rowid FROM PreviewText WHERE PreviewText MATCH @match${number}
         AND rowid NOT IN (SELECT previewId FROM PreviewTextChanges)`,
      `SELECT value FROM json_each(@unindexed${number})`,
      ...(people && authors.length > 0
        ? [
            `SELECT id FROM Preview INDEXED BY preview_by_${people.column}_asc
             WHERE "${people.column}" IN (SELECT value FROM json_each(@authors${number}))`,
          ]
        : []),
    ];
    return {
      text: `id IN (${sources.join(' UNION ALL ')})`,
      values: {
        [`match${number}`]: `{${columns.join(' ')}} : ${matchExpression(store, foldText(text))}`,
        [`unindexed${number}`]: JSON.stringify(unindexed[number]),
        [`authors${number}`]: JSON.stringify(authors),
      },
    };
  });
}

const phrase = (text: string): string => `"${text.replaceAll('"', '""')}"`;

/** The index holds trigrams (three characters). A shorter text is searched as all trigrams that start with it. */
function matchExpression(store: Store, text: string): string {
  if (Array.from(text).length >= 3) return phrase(text);
  const next = 'SELECT term FROM PreviewTextTerms WHERE term > ? LIMIT 1';
  const terms: string[] = [];
  for (let last = text; ;) {
    const found = store.row<{ term: string }>(next, last);
    if (!found?.term.startsWith(text)) break;
    terms.push((last = found.term));
  }
  return terms.length > 0 ? `(${terms.map(phrase).join(' OR ')})` : phrase('');
}

/** Returns the distinct values of the column that contain one of the addresses. */
function findAuthors(store: Store, { column, addresses }: NonNullable<TextCondition['people']>): string[] {
  return store
    .rows<{ text: string | null }>(
      `SELECT DISTINCT "${column}" AS text FROM Preview INDEXED BY preview_by_${column}_asc`,
    )
    .flatMap(({ text }) =>
      text?.split(', ').some((entry) => addresses.has(getEmail(entry).toLowerCase())) ? text : [],
    );
}

const LETTERS_AT_ONCE = 500;

/** Searches the letters that are not indexed yet. Returns the ids of matching letters for each condition. */
async function searchUnindexed(store: Store, conditions: readonly TextCondition[]): Promise<number[][]> {
  const wanted = conditions.map(({ text }) => foldText(text));
  const found = conditions.map((): number[] => []);
  for (let last = 0; ; await nextTurn()) {
    const letters = store.rows<SearchedRow>(
      `SELECT ${SEARCHED_COLUMNS} FROM PreviewTextChanges CROSS JOIN Preview ON id = previewId
       WHERE previewId > ? ORDER BY previewId LIMIT ${LETTERS_AT_ONCE}`,
      last,
    );
    for (const letter of letters) {
      const searched = searchedText(letter);
      conditions.forEach(({ columns }, number) => {
        if (columns.some((column) => searched[column].includes(wanted[number]!)))
          found[number]!.push(letter.id);
      });
    }
    last = letters.at(-1)?.id ?? 0;
    if (letters.length < LETTERS_AT_ONCE) return found;
  }
}
