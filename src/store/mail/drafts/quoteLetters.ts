import { cidsIn, meantCids, picturesWithLetter, withLetter } from '../../../shared/cidAddress';
import { quoteLetter } from '../../../shared/quoteLetter';
import type { MailMessage } from '../../../types/mailMessage';
import type { StoredAttachment } from '../../../types/messageAttachment';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { momentInWords } from '../letters/momentInWords';
import type { AttachedFile, MessageDraft } from '../messagesState';

/** An attachment of a stored letter as one of a letter being written. */
export const toAttachedFile = ({ filename, size, content, contentId }: StoredAttachment): AttachedFile => ({
  name: filename ?? '',
  size: size ?? 0,
  content: content ?? '',
  extname: /\.[^.]*$/.exec(filename ?? '')?.[0] ?? '',
  contentId: contentId ?? undefined,
});

export interface Quote extends Required<Pick<MessageDraft, 'resendContent' | 'quotedIds'>> {
  readonly files: readonly AttachedFile[];
}

async function attachmentsOf({ id, content }: MailMessage): Promise<AttachedFile[]> {
  const shown = new Set(cidsIn(content ?? '').flatMap(meantCids));
  const attachments = await invokeBackend('getAttachments', id);
  return attachments.map(toAttachedFile).map((file) => ({
    ...file,
    // Only what the text shows is a part of it.
    contentId: shown.has(file.contentId ?? '') ? withLetter(file.contentId!, id) : undefined,
  }));
}

/** Letters as a new one quotes them, the newest first, with the pictures of their texts and, if wanted, all their files. */
export const quoteLetters =
  (route: string, letters: readonly MailMessage[], hasFiles: boolean): AppThunk<Promise<Quote>> =>
  async (dispatch) => {
    const texts = letters.map((letter) =>
      quoteLetter(
        { ...letter, content: picturesWithLetter(letter.content ?? '', letter.id) },
        momentInWords(letter.Date),
      ),
    );
    const quote = { resendContent: texts.join(' '), quotedIds: letters.map(({ id }) => id) };
    try {
      const files = (await Promise.all(letters.map(attachmentsOf))).flat();
      return { ...quote, files: files.filter(({ contentId }) => hasFiles || contentId) };
    } catch (error) {
      // A letter without its attachments is still worth writing.
      dispatch(tellFailure(route, error));
      return { ...quote, files: [] };
    }
  };
