import type { MailMessage } from '../../../types/mailMessage';
import { newestVersion } from '../../requests/drafts';
import type { AppThunk } from '../../state';
import { isInDrafts } from './isInDrafts';

/** A draft that is stored anew gets another row, and for a moment the list still has the old one. */
export const asNewestVersion =
  (letter: MailMessage): AppThunk<Promise<MailMessage>> =>
  async (_dispatch, getState) =>
    isInDrafts(getState(), letter) ? { ...letter, id: await newestVersion(letter) } : letter;
