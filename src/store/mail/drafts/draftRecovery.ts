import type { UnfinishedLetter } from '../../../types/mailRequests';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AttachedFile, ChosenSign, MessageDraft } from '../messagesState';

/** A snapshot of a letter being written. It can be stored or sent even after the tab of the letter is closed. */
export interface DraftSnapshot {
  readonly draft: MessageDraft;
  readonly files: readonly AttachedFile[];
  readonly sign?: ChosenSign;
  /**
   * HTML of the mail signature if it was written for this letter alone. The user could not choose it again, so a change of it
   * must be saved with the draft.
   */
  readonly ownSign?: string;
}

/** The last snapshot of each letter that was stored for recovery after a crash. */
const noted = new Map<string, Partial<DraftSnapshot>>();

/** Files that are completely stored for recovery, by letter. */
const notedFiles = new Map<string, readonly AttachedFile[]>();

/** Whether the file of a letter would survive a crash of the program. */
export const isFileRecoverable = (index: string, file: AttachedFile): boolean =>
  notedFiles.get(index)?.includes(file) ?? false;

/**
 * Files and quoted text on their way to the database, by letter. A newer snapshot replaces them, which stops the old transfer.
 */
const transfers = new Map<string, readonly string[]>();

/**
 * Maps the key of a letter that was recovered after a crash to its key from before the crash. The copy under the old key is
 * deleted when the copy under the new one is complete, or when none is needed.
 */
const formerKeys = new Map<string, string>();

/** In characters. Files are transferred in parts, so that the window responds to keys and clicks in between. */
const PART_LENGTH = 1_000_000;

/** Determines the delay before files are transferred again after a failure: one millisecond for this many characters. */
const REPEATED_PER_MS = 1000;

export async function saveRecoveryNote(index: string, now: DraftSnapshot): Promise<void> {
  const before = noted.get(index);
  const isSameEnclosed =
    before?.files === now.files && before.draft?.resendContent === now.draft.resendContent;
  if (isSameEnclosed && before.draft === now.draft && before.sign === now.sign) return;
  noted.set(index, now);
  const { resendContent, ...draft } = now.draft;
  const letter = JSON.stringify({ draft, sign: now.sign });
  // Files can be large, so they are only transferred if they have changed.
  const enclosed = isSameEnclosed ? undefined : JSON.stringify({ files: now.files, resendContent });
  try {
    if (enclosed === undefined) await invokeBackend('noteUnfinishedLetter', { key: index, letter });
    // Delete the copy from before a crash (`forgetFormer`) only after the new one has its files and quoted text.
    else if (await transferEnclosed(index, letter, enclosed)) {
      notedFiles.set(index, now.files);
      forgetFormer(index);
    }
  } catch (error) {
    // The entry in `noted` must stay, or else `deleteRecoveryNote` would not delete an older copy in the database. Its `draft`
    // becomes another object, so that the next autosave notices a difference and stores the letter again.
    const writeAgain = (known: Partial<DraftSnapshot>) => void (noted.has(index) && noted.set(index, known));
    writeAgain({ ...now, draft: { ...now.draft } });
    // Transfer files again only after a delay. On a full disk, each attempt would fail, and the transfer of large files blocks
    // the window.
    if (enclosed) setTimeout(() => writeAgain({}), enclosed.length / REPEATED_PER_MS);
    console.error(error);
  }
}

/** Stores a letter that was recovered after a crash under its new key `index`, then deletes the copy under `formerKey`. */
export function replaceRecoveryNote(formerKey: string, index: string, now: DraftSnapshot): Promise<void> {
  formerKeys.set(index, formerKey);
  return saveRecoveryNote(index, now);
}

function forgetFormer(index: string): void {
  const key = formerKeys.get(index);
  if (key !== undefined) forgetNote(key);
  formerKeys.delete(index);
}

const forgetNote = (key: string): void =>
  void invokeBackend('forgetUnfinishedLetter', key).catch((error: unknown) => console.error(error));

/**
 * Stores a letter with its files and quoted text, in parts. Stops and returns false if a newer snapshot has replaced this one.
 */
async function transferEnclosed(key: string, letter: string, enclosed: string): Promise<boolean> {
  const parts = splitIntoParts(enclosed);
  transfers.set(key, parts);
  for (const [part, text] of parts.entries()) {
    if (transfers.get(key) !== parts) return false;
    await invokeBackend('noteUnfinishedLetter', {
      key,
      ...(part === 0 && { letter }),
      enclosed: { part, text, isLast: part === parts.length - 1 },
    });
  }
  if (transfers.get(key) === parts) transfers.delete(key);
  return true;
}

/** Never splits a surrogate pair, because half of it cannot be stored. */
function splitIntoParts(text: string): readonly string[] {
  const parts: string[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + PART_LENGTH;
    if (/[\uD800-\uDBFF]/.test(text[end - 1] ?? '')) end--;
    parts.push(text.slice(start, end));
  }
  return parts;
}

/** Deletes the copy for recovery after a crash. Called when the letter is stored as a draft, sent or discarded. */
export function deleteRecoveryNote(index: string): void {
  transfers.delete(index);
  notedFiles.delete(index);
  forgetFormer(index);
  if (noted.delete(index)) forgetNote(index);
}

export function parseRecoveryNote({ letter, enclosed }: UnfinishedLetter): DraftSnapshot | undefined {
  // Both texts are empty if the key that they were sealed with is lost.
  if (!letter || !enclosed) return undefined;
  const { draft, sign } = JSON.parse(letter) as Pick<DraftSnapshot, 'draft' | 'sign'>;
  const { files, resendContent } = JSON.parse(enclosed) as Pick<DraftSnapshot, 'files'> & {
    resendContent?: string;
  };
  // `isQuoteSeen` means that hidden text was removed from the quoted letters, so that the user has seen all of it. It is stored
  // before the quoted letters themselves. After a crash in between, these may still contain hidden text, so it must be removed
  // again.
  return { draft: { ...draft, resendContent, isQuoteSeen: false }, files, sign };
}
