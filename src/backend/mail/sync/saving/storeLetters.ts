import { parseMessage } from '../../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../../types/errors';
import { failure, messageOf } from '../../../failure';
import { inTempSubfolder } from '../../../files';
import { completeLetters } from '../processing/completeLetters';
import { runRules } from '../processing/runRules';
import { saveLettersInThread } from './saveLettersInThread';
import { saveLetters, type FetchAndSaveResult, type LetterToStore, type Target } from './saveLetters';

/** Deletes the server's copies of letters, which are safely stored here at that point. */
export type Erase = (
  letters: readonly { readonly previewId: number; readonly UID: number }[],
) => Promise<void>;

/**
 * Stores letters completely, erases them from the server if the account is set so, and runs the rules. Returns the result of each
 * letter; an error of one does not affect the others.
 */
export const storeLetters = (
  target: Target,
  letters: readonly LetterToStore[],
  erase: Erase,
): Promise<FetchAndSaveResult[]> =>
  inTempSubfolder(async (folder) => {
    const { account } = target;
    const aside = await saveLettersInThread(target, letters, folder);
    const left = letters.filter((_, index) => !aside[index]);
    const here = await saveLetters(target, left, folder, parseMessage);
    const saved = letters.map((letter, index) => aside[index] ?? here[left.indexOf(letter)]!);
    const stored = saved.flatMap((letter) => letter.stored ?? []);
    const failures = account.eraseMailFromServer ? await tryToErase(erase, stored) : [];
    const unfinished = saved.flatMap((letter) => letter.unfinished ?? []);
    const completed = await completeLetters(account, unfinished);
    await runRules(account);
    return saved.map(({ result, stored: letter, unfinished: rest }) => {
      if (!letter) return result;
      // Letters are erased together, so an error is reported with the first one.
      const ofErasing = letter === stored[0] ? failures : [];
      return { ...result, suberrors: [...ofErasing, ...(rest ? completed[unfinished.indexOf(rest)]! : [])] };
    });
  });

async function tryToErase(erase: Erase, letters: Parameters<Erase>[0]): Promise<ErrorMsg[]> {
  try {
    if (letters.length > 0) await erase(letters);
    return [];
  } catch (error) {
    const title = 'Не удалось удалить сообщение с сервера';
    return [failure({ title, text: `sessionStoreFlagsByUID/expunge: ${messageOf(error)}` })];
  }
}
