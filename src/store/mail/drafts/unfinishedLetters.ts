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

/** What could not be noted waits a millisecond for so many characters. */
const REPEATED_PER_MS = 1000;

export async function noteUnfinished(index: string, now: Written): Promise<void> {
  const before = noted.get(index);
  const isSameEnclosed =
    before?.files === now.files && before.draft?.resendContent === now.draft.resendContent;
  if (isSameEnclosed && before.draft === now.draft && before.sign === now.sign) return;
  noted.set(index, now);
  const { resendContent, ...draft } = now.draft;
  // It may be large, and stays the same while the letter is being written.
  const enclosed = isSameEnclosed ? undefined : JSON.stringify({ files: now.files, resendContent });
  try {
    await invokeBackend('noteUnfinishedLetter', {
      key: index,
      letter: JSON.stringify({ draft, sign: now.sign }),
      enclosed,
    });
  } catch (error) {
    // An older version may lie there still, to be forgotten with the letter.
    const writeAgain = (known: Partial<Written>) => void (noted.has(index) && noted.set(index, known));
    writeAgain({ ...now, draft: { ...now.draft } });
    // The window stands still while it hands over much: on a full disk it would hardly do anything else.
    if (enclosed) setTimeout(() => writeAgain({}), enclosed.length / REPEATED_PER_MS);
    console.error(error);
  }
}

/** It is safe elsewhere, or done with. */
export function forgetUnfinished(index: string): void {
  if (!noted.delete(index)) return;
  invokeBackend('forgetUnfinishedLetter', index).catch((error: unknown) => console.error(error));
}

export function readUnfinished({ letter, enclosed }: UnfinishedLetter): Written | undefined {
  // Sealed under a key that is gone, it reads as nothing.
  if (!letter || !enclosed) return undefined;
  const { draft, sign } = JSON.parse(letter) as Pick<Written, 'draft' | 'sign'>;
  const { files, resendContent } = JSON.parse(enclosed) as Pick<Written, 'files'> & {
    resendContent?: string;
  };
  return { draft: { ...draft, resendContent }, files, sign };
}
