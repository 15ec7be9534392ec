import { fieldValue, splitEntity } from '../../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../../platform/mail/mime/LetterSource';
import { builtFile } from '../../../../../platform/threads/builtFile';
import { ThreadPool } from '../../../../../platform/threads/ThreadPool';
import { limitConcurrency } from '../../../concurrency';
import { dataBase } from '../../../singletons';
import { postponedRuleActions } from '../processing/completeLetters';
import { NOTHING_TO_STORE, type LetterToStore, type SavedLetter, type Target } from './saveLetters';
import { arrivalDate, allowedRuleActions } from '../processing/allowedRuleActions';

export interface SaveLettersTask {
  readonly target: Target;
  readonly letters: readonly LetterToStore[];
  readonly folder: string;
}

type Saved = readonly (SavedLetter | undefined)[];

/**
 * After this many letters or bytes, threads store the next ones. For fewer, starting a thread takes longer than storing the
 * letters.
 */
export const threadThresholds = { letters: 300, bytes: 8 << 20 };
/** After such a pause, letters and bytes are counted from 0 again. */
const PAUSE_MS = 10_000;

const THREADS = 3;
/** Parsing letters creates much garbage. Without limits, each thread would let it grow to 50 MB before it frees memory. */
const resourceLimits = { maxYoungGenerationSizeMb: 4, maxOldGenerationSizeMb: 96 };

const pool = new ThreadPool(() => builtFile('letterThread.js'), THREADS, undefined, { resourceLimits });

/** Limited, because the pool starts extra threads when tasks wait long in its queue. */
const run = limitConcurrency(THREADS, (order: SaveLettersTask) => {
  const letters = order.letters.map(alone);
  return pool.run({ ...order, letters }, undefined, letters.flatMap(contentOf)) as Promise<Saved>;
});

/** Letters and bytes that arrived since the last pause, and the time of the last letter. */
const come = { letters: 0, bytes: 0, last: 0 };

/** Whether enough letters arrive to store them in threads. */
export const isWorthThread = (): boolean =>
  come.letters > threadThresholds.letters || come.bytes > threadThresholds.bytes;

/**
 * Stores letters in a thread, so that this process stays responsive. The result is undefined for letters that the caller has to
 * store: signed, encrypted and large ones, those from POP3 servers, and all of them if there are few.
 */
export async function saveLettersInThread(
  target: Target,
  letters: readonly LetterToStore[],
  folder: string,
): Promise<Saved> {
  // Letters from POP3 servers have no UID, by which `afterFailure` could find them.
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

function count(letters: readonly LetterToStore[]): void {
  const now = performance.now();
  if (now - come.last > PAUSE_MS) Object.assign(come, { letters: 0, bytes: 0 });
  come.last = now;
  come.letters += letters.length;
  for (const { source } of letters) come.bytes += 'file' in source ? 0 : source.content.length;
}

/** Letters that were fetched together share a buffer. A copy has its own, which can be transferred to the thread. */
function alone(letter: LetterToStore): LetterToStore {
  const { source } = letter;
  return 'file' in source ? letter : { ...letter, source: { content: new Uint8Array(source.content) } };
}

const contentOf = ({ source }: LetterToStore): ArrayBuffer[] =>
  'file' in source ? [] : [source.content.buffer as ArrayBuffer];

/** Returns the result for a letter that the thread has stored before it failed, or else undefined. */
async function afterFailure(
  target: Target,
  { UID, source }: LetterToStore,
): Promise<SavedLetter | undefined> {
  const previewId = dataBase.getPreviewId(target.folderId, UID!);
  const row = previewId && dataBase.getPreviewById(previewId);
  if (!row) return undefined;
  const { fields } = await splitEntity(await wholeOf(source));
  const arrival = arrivalDate((name) => fieldValue(fields, name));
  // Without a number of attachments, the letter is incomplete. The next sync completes it and queues it for the rules.
  if (row.containAttachments === null)
    postponedRuleActions.set(previewId, allowedRuleActions(target, UID, arrival));
  const recievedInfo = [{ from: row.from ?? '', subject: row.subject ?? '' }];
  return { result: { ...NOTHING_TO_STORE, previewId, recievedInfo } };
}
