import { FolderSubtype, MessageFlag } from '../../../constants/mailFlags';
import { BETWEEN_WORDS, foldText, nameFinder } from '../../../shared/text/foldText';
import type { FilteredPreviewRequest, MailFilter } from '../../../types/letterLists';
import type { StoredPreview } from '../../../types/messagePreview';
import { orderByTerms, letterOrder } from '../letterOrder';
import { ALL_MAIL_FOLDERS, LISTED_FOLDERS, IS_SAVED_LETTER } from '../lists/allMail';
import { LIMIT_CLAUSE } from '../lists/page';
import { NOT_REPEATED } from '../lists/repeated';
import { findTexts, type TextCondition } from '../search/findTexts';
import type { Store } from '../Store';
import { listLetters } from '../storedPreview';
import { dbQuery, READING } from './dbQuery';

/** Returns one page of the letters that match a filter, or all letters that match a search. */
export const getFilteredPreviewQuery = (
  store: Store,
  request: FilteredPreviewRequest,
): Promise<StoredPreview[]> =>
  dbQuery(store, READING, async () => {
    const order = letterOrder(request);
    const { column } = order;
    const { found, values } = await collectConditions(store, request);
    const { startIndex = 0, stopIndex } = request;
    const isPaged = !request.searhParams && stopIndex !== undefined;
    return listLetters(
      store,
      `${column === 'date' ? found : `SELECT id FROM Preview INDEXED BY preview_by_${column}_and_folder WHERE id IN (${found})`}
       ORDER BY ${orderByTerms(order)} ${LIMIT_CLAUSE}`,
      {
        ...values,
        limit: isPaged ? stopIndex - startIndex + 1 : -1,
        offset: isPaged ? startIndex : 0,
      },
      request,
    );
  });

export const getFilteredPreviewCountQuery = (
  store: Store,
  request: FilteredPreviewRequest,
): Promise<number> =>
  dbQuery(store, READING, async () => {
    const { found, values } = await collectConditions(store, request);
    const row = store.row<{ total: number }>(`SELECT count(*) AS total FROM (${found})`, values);
    return row!.total;
  });

/** The parsed request: SQL conditions that an index can check, and texts to search for. */
interface Asked {
  readonly conditions: readonly string[];
  readonly values: object;
  readonly texts: readonly TextCondition[];
  readonly isOneFolder: boolean;
}

/** Returns the query for the ids of all matching letters, with its values. */
async function collectConditions(store: Store, request: FilteredPreviewRequest) {
  const { choosedMailAccountId: accountId, searhParams, filter, hideReports } = request;
  const asked = searhParams
    ? collectMsgSearchParamsToQuery(searhParams)
    : collectMsgFilterParamsToQuery(request, filter);
  const texts = await findTexts(
    store,
    asked.texts.filter(({ text }) => foldText(text) !== '').flatMap(wordsOf),
  );
  const conditions = [
    ...asked.conditions,
    ...(asked.isOneFolder || filter?.localMessage ? [] : [NOT_REPEATED]),
    ...(hideReports ? ['isReport IS NOT 1'] : []),
    ...texts.map(({ text }) => text),
  ];
  const index = asked.isOneFolder ? 'preview_by_folder_and_date' : 'preview_by_account_and_date';
  return {
    found: `SELECT id FROM Preview INDEXED BY ${index} WHERE ${['true', ...conditions].join(' AND ')}`,
    values: Object.assign({ accountId }, asked.values, ...texts.map(({ values }) => values)) as object,
  };
}

const MOST_WORDS = 10;
/**
 * Separates the words of a search, but keeps a single character together with its neighbour, as in "№ 17". A search for a single
 * character would be slow, because most letters contain it.
 */
const BETWEEN_LONG_WORDS = new RegExp(`(?<=\\S\\S)${BETWEEN_WORDS.source}(?!\\S$)`, 'u');

/**
 * Splits the text into words that may be anywhere in the letter. More than `MOST_WORDS` words are probably a copied sentence,
 * which is searched as a whole.
 */
function wordsOf(condition: TextCondition): TextCondition[] {
  const words = new Set(foldText(condition.text).split(BETWEEN_LONG_WORDS));
  return words.size > MOST_WORDS ? [condition] : Array.from(words, (text) => ({ ...condition, text }));
}

const EVERYWHERE = ['sender', 'recipients', 'subject', 'text'] as const;

const collectMsgSearchParamsToQuery = ({
  searchString,
  folderId,
}: NonNullable<FilteredPreviewRequest['searhParams']>): Asked => ({
  conditions: folderId ? ['accountId = @accountId', 'folderId = @folderId'] : [],
  values: { folderId },
  texts: [{ text: searchString, columns: EVERYWHERE }],
  isOneFolder: !!folderId,
});

const SEEN = `allFlags & ${MessageFlag.MessageFlagSeen}`;
const READ_STATUS: Readonly<Record<string, string>> = { '>': `${SEEN} <> 0`, '=': `${SEEN} = 0` };
const MESSAGE_STATUS: Readonly<Record<string, string>> = {
  simple: 'coalesce(isEncrypted, 0) = 0 AND coalesce(isSigned, 0) = 0',
  isSigned: 'isSigned = 1',
  isEncrypted: 'isEncrypted = 1',
};
const AMONG: Readonly<Record<string, string>> = {
  [FolderSubtype.allMail]: `folderId IN ${ALL_MAIL_FOLDERS}`,
  [FolderSubtype.reports]: `isReport = 1 AND accountId = @accountId AND folderId IN ${LISTED_FOLDERS}`,
};
const choose = (from: Readonly<Record<string, string>>, key: string): string | undefined =>
  Object.hasOwn(from, key) ? from[key] : undefined;

function collectMsgFilterParamsToQuery(
  { contacts = [], among, isAllMail }: FilteredPreviewRequest,
  filter: Partial<MailFilter> = {},
): Asked {
  const { From = '', To = '', Subject = '', containWords = '', folder = 0, fromDate, toDate } = filter;
  const readStatus = filter.readStatus?.trim() ?? '';
  const mesageStatus = filter.mesageStatus?.trim() ?? '';
  const peopleNamed = (name: string) => addressesOf(contacts, name);
  return {
    conditions: [
      choose(AMONG, String(among)) ??
        (filter.localMessage
          ? `(${IS_SAVED_LETTER})`
          : isAllMail
            ? `(accountId = @accountId OR folderId IN ${ALL_MAIL_FOLDERS})`
            : 'accountId = @accountId'),
      folder && 'folderId = @folder',
      fromDate && 'date >= @fromDate',
      toDate && 'date < @toDate',
      choose(READ_STATUS, readStatus),
      mesageStatus && (choose(MESSAGE_STATUS, mesageStatus) ?? 'false'),
      filter.withAttachment && 'containAttachments > 0',
    ].filter((condition) => typeof condition === 'string' && condition !== '') as string[],
    values: {
      folder,
      fromDate: fromDate && secondOf(fromDate, 0),
      // Include the whole last second.
      toDate: toDate && secondOf(toDate, 1),
    },
    texts: [
      { text: From, columns: ['sender'], people: { column: 'from', addresses: peopleNamed(From) } },
      { text: To, columns: ['recipients'], people: { column: 'to', addresses: peopleNamed(To) } },
      { text: Subject, columns: ['subject'] },
      {
        text: containWords,
        columns: EVERYWHERE,
        people: { column: 'from', addresses: peopleNamed(containWords) },
      },
    ],
    isOneFolder: !!folder,
  };
}

/**
 * Returns the time `later` seconds after `date` as ISO text. The milliseconds are cut off, because not all stored dates have
 * them.
 */
const secondOf = (date: string, later: number): string =>
  new Date(new Date(date).getTime() + later * 1000).toISOString().slice(0, 19);

/** Returns the addresses of contacts whose full name contains `name`. `searchByFullName` has its parts in several orders. */
function addressesOf(
  contacts: NonNullable<FilteredPreviewRequest['contacts']>,
  name: string,
): ReadonlySet<string> {
  const isMeant = nameFinder(name);
  return new Set(
    contacts.flatMap(({ email, searchByFullName = '' }) =>
      email && isMeant(searchByFullName) ? email.toLowerCase() : [],
    ),
  );
}
