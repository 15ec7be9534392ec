import { fieldValue, splitEntity } from '../../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../../platform/mail/mime/LetterSource';
import { builtFile } from '../../../../../platform/threads/builtFile';
import { ThreadPool } from '../../../../../platform/threads/ThreadPool';
import { limitConcurrency } from '../../../concurrency';
import { dataBase } from '../../../singletons';
import { postponedRuleActions } from '../processing/completeLetters';
import { NOT_STORED, type FetchedLetter, type SavedLetter, type Target } from './saveLetters';
import { arrivalDate, allowedRuleActions } from '../processing/allowedRuleActions';

/** What a thread gets. */
export interface SaveLettersTask {
  readonly target: Target;
  readonly letters: readonly FetchedLetter[];
  readonly folder: string;
}

type Saved = readonly (SavedLetter | undefined)[];

/** When so many letters or bytes have come, threads save the next ones: a few take less time than a thread needs to start. */
export const aside = { letters: 300, bytes: 8 << 20 };
/** What comes after such a pause is counted anew. */
const PAUSE_MS = 10_000;

const THREADS = 3;
/** Letters leave much behind that is soon forgotten: without limits each thread would let it grow to 50 MB first. */
const resourceLimits = { maxYoungGenerationSizeMb: 4, maxOldGenerationSizeMb: 96 };

const pool = new ThreadPool(() => builtFile('letterThread.js'), THREADS, undefined, { resourceLimits });

/** More would only wait, and the pool takes threads that are busy for long for hanging ones. */
const run = limitConcurrency(THREADS, (order: SaveLettersTask) => {
  const letters = order.letters.map(alone);
  return pool.run({ ...order, letters }, undefined, letters.flatMap(contentOf)) as Promise<Saved>;
});

/** What has come lately. */
const come = { letters: 0, bytes: 0, last: 0 };

/** Whether so much comes that threads save it. */
export const isWorthThread = (): boolean => come.letters > aside.letters || come.bytes > aside.bytes;

/**
 * Has a thread save letters, so that this process goes on answering. Gives what came of each, and nothing for those that it has
 * left to the caller: signed, encrypted and large ones, and all when there are few.
 */
export async function saveLettersInThread(
  target: Target,
  letters: readonly FetchedLetter[],
  folder: string,
): Promise<Saved> {
  // Those of POP3 servers have no number by which they could be found after a failure.
  if (letters.some(({ UID, source }) => !UID || 'file' in source)) return [];
  count(letters);
  if (!isWorthThread()) return [];
  try {
    return await run({ target, letters, folder });
  } catch (error) {
    console.error('A thread that stores letters has failed:', error);
    return Promise.all(letters.map((letter) => afterFailure(target, letter)));
  }
}

function count(letters: readonly FetchedLetter[]): void {
  const now = performance.now();
  if (now - come.last > PAUSE_MS) Object.assign(come, { letters: 0, bytes: 0 });
  come.last = now;
  come.letters += letters.length;
  for (const { source } of letters) come.bytes += 'file' in source ? 0 : source.content.length;
}

/** Letters that came together share memory: the thread gets a copy of its own. */
function alone(letter: FetchedLetter): FetchedLetter {
  const { source } = letter;
  return 'file' in source ? letter : { ...letter, source: { content: new Uint8Array(source.content) } };
}

const contentOf = ({ source }: FetchedLetter): ArrayBuffer[] =>
  'file' in source ? [] : [source.content.buffer as ArrayBuffer];

/** The thread may have stored it all the same. */
async function afterFailure(
  target: Target,
  { UID, source }: FetchedLetter,
): Promise<SavedLetter | undefined> {
  const previewId = dataBase.getPreviewId(target.folderId, UID!);
  const row = previewId && dataBase.getPreviewById(previewId);
  if (!row) return undefined;
  const { fields } = await splitEntity(await wholeOf(source));
  const arrival = arrivalDate((name) => fieldValue(fields, name));
  // With its attachments it is whole, and rules have been told of it.
  if (row.containAttachments === null)
    postponedRuleActions.set(previewId, allowedRuleActions(target, UID, arrival));
  const recievedInfo = [{ from: row.from ?? '', subject: row.subject ?? '' }];
  return { result: { ...NOT_STORED, previewId, recievedInfo } };
}
