import { parseMessage } from '../../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../../types/errors';
import { failure, messageOf } from '../../../failure';
import { inTempSubfolder } from '../../../files';
import { completeLetters } from '../processing/completeLetters';
import { runRules } from '../processing/runRules';
import { saveLettersInThread } from './saveLettersInThread';
import { saveLetters, type FetchAndSaveResult, type FetchedLetter, type Target } from './saveLetters';

/** Has the server delete its copies of letters. They are safe by then. */
export type Erase = (
  letters: readonly { readonly previewId: number; readonly UID: number }[],
) => Promise<void>;

/** Stores letters, and then what belongs to them. Gives what came of each; none touches the others. */
export const storeLetters = (
  target: Target,
  letters: readonly FetchedLetter[],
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
      // Letters are erased together, so the first tells what has gone wrong.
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
