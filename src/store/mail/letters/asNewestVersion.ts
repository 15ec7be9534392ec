import type { MailMessage } from '../../../types/mailMessage';
import { newestVersion } from '../../requests/drafts';
import type { AppThunk } from '../../state';
import { isInDrafts } from './isInDrafts';

/**
 * Returns a draft with the row id of its newest version. Each save gives it a new row, and the list may still show the old one.
 */
export const asNewestVersion =
  (letter: MailMessage): AppThunk<Promise<MailMessage>> =>
  async (_dispatch, getState) =>
    isInDrafts(getState(), letter) ? { ...letter, id: await newestVersion(letter) } : letter;
