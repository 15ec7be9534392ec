import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { MailError } from '../connection/MailError';
import { MAX_IN_MEMORY } from '../mime/LetterSource';
import { BY_UID, fetchSized, fetchToFile, identify } from './commands';
import { isThrottled, type ImapClient } from './connect';
import type { FetchedLetter } from './types';

/** Limits for one batch. A distant server sends hundreds of small letters nearly as fast as one. */
const LETTERS_AT_ONCE = 500;
const BYTES_AT_ONCE = 4 << 20;
/**
 * Over a slow connection, a batch is only as large as what arrives in this time, so that the user soon sees the first letters.
 */
const MS_AT_ONCE = 2000;

/** The size of the next batch of a session. It starts small and grows as long as the server responds fast. */
export interface BatchSize {
  bytesAtOnce: number;
}

export const firstBatchSize = (): BatchSize => ({ bytesAtOnce: 1 << 16 });

/** Runs `work` with the folder of the letters open, after earlier commands. Rejects with a `MailError`. */
type InFolder = <T>(work: (client: ImapClient) => Promise<T>) => Promise<T>;

/** See `IMAPSession.fetchLetters`. `inFolder` opens the folder. */
export async function* fetchLetters(
  inFolder: InFolder,
  uids: readonly number[],
  folderForFiles: string,
  pace: BatchSize,
): AsyncGenerator<FetchedLetter> {
  for await (const letters of prefetch(fetchGroups(inFolder, uids, folderForFiles, pace))) yield* letters;
}

/** Requests the next item while the caller uses the last one. If the caller stops early, waits for the pending request. */
async function* prefetch<Item>(items: AsyncGenerator<Item>): AsyncGenerator<Item> {
  let next = items.next();
  try {
    for (;;) {
      const { value, done } = await next;
      if (done) return;
      next = items.next();
      // Prevents an unhandled rejection. The `await` above throws the error in the next round.
      next.catch(() => {});
      yield value as Item;
    }
  } finally {
    await next.catch(() => {});
    await items.return(undefined);
  }
}

async function* fetchGroups(
  inFolder: InFolder,
  uids: readonly number[],
  folderForFiles: string,
  pace: BatchSize,
): AsyncGenerator<readonly FetchedLetter[]> {
  for (let start = 0; start < uids.length; start += LETTERS_AT_ONCE) {
    const wanted = uids.slice(start, start + LETTERS_AT_ONCE);
    const shown = await inFolder((client) => fetchSized(client, wanted, {}));
    const left = inOrder(wanted, shown);
    while (left.length > 0) {
      const { uid, size } = left[0]!;
      const group = left.splice(0, countOfNext(left, pace.bytesAtOnce));
      if (size > MAX_IN_MEMORY) yield [await fetchLarge(inFolder, uid, join(folderForFiles, randomUUID()))];
      else
        yield await fetchSmall(
          inFolder,
          group.map((letter) => letter.uid),
          pace,
        );
    }
  }
}

async function fetchLarge(inFolder: InFolder, uid: number, file: string): Promise<FetchedLetter> {
  try {
    await inFolder((client) => fetchToFile(client, uid, file));
    return { uid, file };
  } catch (error) {
    const [bodiless] = (error as MailError).failure === 'gone' ? await findBodiless(inFolder, [uid]) : [];
    return bodiless ?? refusedLetter(uid, error as MailError);
  }
}

async function fetchSmall(
  inFolder: InFolder,
  uids: readonly number[],
  pace: BatchSize,
): Promise<FetchedLetter[]> {
  try {
    const query = { uid: true, source: true };
    const found = await inFolder(async (client) => {
      const start = performance.now();
      const given = await client.fetchAll(uids.join(), query, BY_UID);
      const bytes = given.reduce((sum, { source }) => sum + (source?.length ?? 0), 0);
      const growth = Math.min(4, MS_AT_ONCE / (performance.now() - start));
      pace.bytesAtOnce = Math.min(BYTES_AT_ONCE, Math.max(pace.bytesAtOnce, bytes * growth));
      return given;
    });
    const letters = found.flatMap(({ uid, source }) => (source?.length ? { uid, content: source } : []));
    // A letter is empty if the server lists it, but never with a text. If another program has just changed the flags of a letter,
    // the server lists it twice, once without its text.
    const given = new Set(letters.map(({ uid }) => uid));
    const shown = new Set(found.map(({ uid }) => uid));
    const empty = uids.filter((uid) => shown.has(uid) && !given.has(uid));
    return inOrder<FetchedLetter>(uids, [...letters, ...(await findBodiless(inFolder, empty))]);
  } catch (error) {
    if (uids.length === 1) return [refusedLetter(uids[0]!, error as MailError)];
    if (!concernsLetter(error as MailError)) throw error;
    const letters: FetchedLetter[] = [];
    for (const uid of uids) letters.push(...(await fetchSmall(inFolder, [uid], pace)));
    return letters;
  }
}

/** Returns an error for each letter that the server lists, but returns no text for. Skips letters that are deleted. */
const findBodiless = (inFolder: InFolder, uids: readonly number[]): Promise<FetchedLetter[]> =>
  inFolder(async (client) =>
    (await identify(client, uids)).map(({ uid }) => {
      const text = `${client.host}: сервер не отдаёт текст письма с номером ${uid}`;
      return { uid, error: new MailError('refused', text) };
    }),
  );

/** Whether the failure concerns a single letter. Any other failure ends the whole fetch. */
const concernsLetter = (error: MailError): boolean =>
  ['refused', 'gone', 'busy'].includes(error.failure) && !isThrottled(error);

function refusedLetter(uid: number, error: MailError): FetchedLetter {
  if (concernsLetter(error)) return { uid, error };
  throw error;
}

type Sized = { readonly uid: number; readonly size: number };

/** Puts letters into the order of `wanted`, because servers return them sorted by UID. */
function inOrder<Letter extends { readonly uid: number }>(
  wanted: readonly number[],
  shown: readonly Letter[],
): Letter[] {
  const found = new Map(shown.map((letter) => [letter.uid, letter]));
  return wanted.flatMap((uid) => found.get(uid) ?? []);
}

/** How many letters belong to the next batch: several small ones, or a single large one. */
function countOfNext(letters: readonly Sized[], room: number): number {
  let bytes = 0;
  const end = letters.findIndex(({ size }) => size > MAX_IN_MEMORY || (bytes += size) > room);
  return end < 0 ? letters.length : Math.max(end, 1);
}
