import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { MailError } from '../connection/MailError';
import { MAX_IN_MEMORY } from '../mime/LetterSource';
import { BY_UID, fetchSized, fetchToFile, identify } from './commands';
import { isThrottled, type ImapClient } from './connect';
import type { FetchedLetter } from './types';

/** What is asked for at once: from a server far away small letters come by the hundred nearly as fast as one. */
const LETTERS_AT_ONCE = 500;
const BYTES_AT_ONCE = 4 << 20;

/** Does work in the folder of the letters, when its turn has come. What it throws is a `MailError`. */
type InFolder = <T>(work: (client: ImapClient) => Promise<T>) => Promise<T>;

/** `IMAPSession.fetchLetters`, for the folder that `inFolder` opens. */
export async function* fetchLetters(
  inFolder: InFolder,
  uids: readonly number[],
  folderForFiles: string,
): AsyncGenerator<FetchedLetter> {
  for await (const letters of ahead(fetchGroups(inFolder, uids, folderForFiles))) yield* letters;
}

/** Has the next item made while the last one is in use. Whoever stops waits until nothing is being made any more. */
async function* ahead<Item>(items: AsyncGenerator<Item>): AsyncGenerator<Item> {
  let next = items.next();
  try {
    for (;;) {
      const { value, done } = await next;
      if (done) return;
      next = items.next();
      // It is told when its turn comes.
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
): AsyncGenerator<readonly FetchedLetter[]> {
  for (let start = 0; start < uids.length; start += LETTERS_AT_ONCE) {
    const wanted = uids.slice(start, start + LETTERS_AT_ONCE);
    const shown = await inFolder((client) => fetchSized(client, wanted, {}));
    for (const group of groupBySize(inOrder(wanted, shown))) {
      const [{ uid, size }] = group;
      if (size > MAX_IN_MEMORY) yield [await fetchLarge(inFolder, uid, join(folderForFiles, randomUUID()))];
      else
        yield await fetchSmall(
          inFolder,
          group.map((letter) => letter.uid),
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

async function fetchSmall(inFolder: InFolder, uids: readonly number[]): Promise<FetchedLetter[]> {
  try {
    const query = { uid: true, source: true };
    const found = await inFolder((client) => client.fetchAll(uids.join(), query, BY_UID));
    const letters = found.flatMap(({ uid, source }) => (source?.length ? { uid, content: source } : []));
    // In between the server also tells of flags that others change, of letters whose text it gives as well.
    const given = new Set(letters.map(({ uid }) => uid));
    const shown = new Set(found.map(({ uid }) => uid));
    const empty = uids.filter((uid) => shown.has(uid) && !given.has(uid));
    return inOrder<FetchedLetter>(uids, [...letters, ...(await findBodiless(inFolder, empty))]);
  } catch (error) {
    if (uids.length === 1) return [refusedLetter(uids[0]!, error as MailError)];
    if (!concernsLetter(error as MailError)) throw error;
    const letters: FetchedLetter[] = [];
    for (const uid of uids) letters.push(...(await fetchSmall(inFolder, [uid])));
    return letters;
  }
}

/** Letters that the server shows, and gives nothing of. Of those that have just gone it shows no more either. */
const findBodiless = (inFolder: InFolder, uids: readonly number[]): Promise<FetchedLetter[]> =>
  inFolder(async (client) =>
    (await identify(client, uids)).map(({ uid }) => {
      const text = `${client.host}: сервер не отдаёт текст письма с номером ${uid}`;
      return { uid, error: new MailError('refused', text) };
    }),
  );

/** Only a refusal concerns the one letter; whatever else goes wrong ends the run. */
const concernsLetter = (error: MailError): boolean =>
  ['refused', 'gone', 'busy'].includes(error.failure) && !isThrottled(error);

function refusedLetter(uid: number, error: MailError): FetchedLetter {
  if (concernsLetter(error)) return { uid, error };
  throw error;
}

type Sized = { readonly uid: number; readonly size: number };

/** Servers show letters in the order of their numbers, whatever they were asked for. */
function inOrder<Letter extends { readonly uid: number }>(
  wanted: readonly number[],
  shown: readonly Letter[],
): Letter[] {
  const found = new Map(shown.map((letter) => [letter.uid, letter]));
  return wanted.flatMap((uid) => found.get(uid) ?? []);
}

/** Large letters alone, small ones together. */
function groupBySize(letters: readonly Sized[]): [Sized, ...Sized[]][] {
  const groups: [Sized, ...Sized[]][] = [];
  let bytes = Infinity;
  for (const { uid, size } of letters) {
    const isLarge = size > MAX_IN_MEMORY;
    bytes += isLarge ? Infinity : size;
    if (bytes <= BYTES_AT_ONCE) groups.at(-1)!.push({ uid, size });
    else {
      groups.push([{ uid, size }]);
      bytes = isLarge ? Infinity : size;
    }
  }
  return groups;
}
