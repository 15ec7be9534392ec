import { cidsIn, meantCids, picturesWithLetter, withLetter } from '../../../shared/cidAddress';
import { timeWithOffset } from '../../../shared/dates';
import { quoteLetter } from '../../../shared/quoteLetter';
import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { carryAttachments } from '../letters/carryAttachments';
import type { AttachedFile, MessageDraft } from '../messagesState';

export interface Quote extends Required<Pick<MessageDraft, 'resendContent' | 'quotedIds'>> {
  readonly files: readonly AttachedFile[];
}

async function attachmentsOf({ id, content }: MailMessage, hasFiles: boolean): Promise<AttachedFile[]> {
  // Only what the text shows is a part of it.
  const shown = new Set(cidsIn(content ?? '').flatMap(meantCids));
  const isShown = ({ contentId }: Pick<AttachedFile, 'contentId'>) => shown.has(contentId ?? '');
  if (!hasFiles && shown.size === 0) return [];
  const attachments = await carryAttachments(id, (file) => hasFiles || isShown(file));
  return attachments.map((file) => ({
    ...file,
    contentId: isShown(file) ? withLetter(file.contentId!, id) : undefined,
  }));
}

/** Letters as a new one quotes them, the newest first, with the pictures of their texts and, if wanted, all their files. */
export const quoteLetters =
  (route: string, letters: readonly MailMessage[], hasFiles: boolean): AppThunk<Promise<Quote>> =>
  async (dispatch) => {
    const texts = letters.map((letter) =>
      quoteLetter(
        { ...letter, content: picturesWithLetter(letter.content ?? '', letter.id) },
        timeWithOffset(letter.Date),
        letters.length > 1,
      ),
    );
    const quote = { resendContent: texts.join(' '), quotedIds: letters.map(({ id }) => id) };
    try {
      const files = await Promise.all(letters.map((letter) => attachmentsOf(letter, hasFiles)));
      return { ...quote, files: files.flat() };
    } catch (error) {
      // A letter without its attachments is still worth writing.
      dispatch(tellFailure(route, error));
      return { ...quote, files: [] };
    }
  };
