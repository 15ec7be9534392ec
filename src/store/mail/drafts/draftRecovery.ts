import type { UnfinishedLetter } from '../../../types/mailRequests';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AttachedFile, ChosenSign, MessageDraft } from '../messagesState';

/** A letter as it stands at some moment. Its tab may be closed while something is still done with it. */
export interface Written {
  readonly draft: MessageDraft;
  readonly files: readonly AttachedFile[];
  readonly sign?: ChosenSign;
  /** The text of its signature when that was written for this letter; one of the account's can be chosen again. */
  readonly ownSign?: string;
}

/** What the store has noted of each, to be found after a sudden end of the program. */
const noted = new Map<string, Partial<Written>>();

/** The files that are noted whole, by letter. */
const notedFiles = new Map<string, readonly AttachedFile[]>();

/** Whether a sudden end of the program would leave the file of a letter. */
export const isFileNoted = (index: string, file: AttachedFile): boolean =>
  notedFiles.get(index)?.includes(file) ?? false;

/** What is enclosed and on its way to the store, by letter: a newer state or the end of the letter takes its place. */
const handedOver = new Map<string, readonly string[]>();

/** The notes that reopened letters were read from, by letter. Each goes when there is a newer one, or none is needed. */
const formerKeys = new Map<string, string>();

/** The window answers keys and clicks between two such parts. */
const PART_LENGTH = 1_000_000;

/** What could not be noted waits a millisecond for so many characters. */
const REPEATED_PER_MS = 1000;

export async function noteUnfinished(index: string, now: Written): Promise<void> {
  const before = noted.get(index);
  const isSameEnclosed =
    before?.files === now.files && before.draft?.resendContent === now.draft.resendContent;
  if (isSameEnclosed && before.draft === now.draft && before.sign === now.sign) return;
  noted.set(index, now);
  const { resendContent, ...draft } = now.draft;
  const letter = JSON.stringify({ draft, sign: now.sign });
  // The enclosed files may be large, and stay the same while the text is being written.
  const enclosed = isSameEnclosed ? undefined : JSON.stringify({ files: now.files, resendContent });
  try {
    if (enclosed === undefined) await invokeBackend('noteUnfinishedLetter', { key: index, letter });
    // Without what is enclosed a note cannot stand for another one.
    else if (await handOver(index, letter, enclosed)) {
      notedFiles.set(index, now.files);
      forgetFormer(index);
    }
  } catch (error) {
    // An older version may lie there still, to be forgotten with the letter.
    const writeAgain = (known: Partial<Written>) => void (noted.has(index) && noted.set(index, known));
    writeAgain({ ...now, draft: { ...now.draft } });
    // The window stands still while it hands over much: on a full disk it would hardly do anything else.
    if (enclosed) setTimeout(() => writeAgain({}), enclosed.length / REPEATED_PER_MS);
    console.error(error);
  }
}

/** The letter is open again after a sudden end, under a key of its own. */
export function noteInPlaceOf(formerKey: string, index: string, now: Written): Promise<void> {
  formerKeys.set(index, formerKey);
  return noteUnfinished(index, now);
}

function forgetFormer(index: string): void {
  const key = formerKeys.get(index);
  if (key !== undefined) forgetNote(key);
  formerKeys.delete(index);
}

const forgetNote = (key: string): void =>
  void invokeBackend('forgetUnfinishedLetter', key).catch((error: unknown) => console.error(error));

/** False when a newer state has taken the place of this one. */
async function handOver(key: string, letter: string, enclosed: string): Promise<boolean> {
  const parts = inParts(enclosed);
  handedOver.set(key, parts);
  for (const [part, text] of parts.entries()) {
    if (handedOver.get(key) !== parts) return false;
    await invokeBackend('noteUnfinishedLetter', {
      key,
      ...(part === 0 && { letter }),
      enclosed: { part, text, isLast: part === parts.length - 1 },
    });
  }
  if (handedOver.get(key) === parts) handedOver.delete(key);
  return true;
}

/** Cuts no sign in two: half of one cannot be stored. */
function inParts(text: string): readonly string[] {
  const parts: string[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + PART_LENGTH;
    if (/[\uD800-\uDBFF]/.test(text[end - 1] ?? '')) end--;
    parts.push(text.slice(start, end));
  }
  return parts;
}

/** It is safe elsewhere, or done with. */
export function forgetUnfinished(index: string): void {
  handedOver.delete(index);
  notedFiles.delete(index);
  forgetFormer(index);
  if (noted.delete(index)) forgetNote(index);
}

export function readUnfinished({ letter, enclosed }: UnfinishedLetter): Written | undefined {
  // Sealed under a key that is gone, it reads as nothing.
  if (!letter || !enclosed) return undefined;
  const { draft, sign } = JSON.parse(letter) as Pick<Written, 'draft' | 'sign'>;
  const { files, resendContent } = JSON.parse(enclosed) as Pick<Written, 'files'> & {
    resendContent?: string;
  };
  // The end may have come between the two: the quoted letter may still be as it was before it was looked through.
  return { draft: { ...draft, resendContent, isQuoteSeen: false }, files, sign };
}
