import type { LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { notYet } from '../notYet';

/**
 * The letter as it came: from the store, or fetched again from its server and stored when the store has lost it. Nothing when
 * it is not to be had anywhere.
 */
export const letterSource = (_previewId: number): Promise<LetterSource | undefined> => notYet('letterSource');

/** Fetches the letter from its server again, and stores it in place of what is there. */
export const reloadMessage = (_previewId: number): Promise<LetterSource | undefined> =>
  notYet('reloadMessage');
