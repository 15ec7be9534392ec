import { SECTION } from '../../../constants/sections';
import { cidCandidates, addLetterToCid } from '../../../shared/mail/cidAddress';
import { timeWithOffset } from '../../../shared/text/dates';
import { findBodyTag, quoteLetter } from '../../../shared/mail/quoteLetter';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import { toNotices } from '../../user/notifyFailure';
import { type Carried, carryAttachments } from '../letters/carryAttachments';
import { isStillEncrypted, decryptLetter } from '../letters/decryptLetter';
import type { AttachedFile, MessageDraft } from '../messagesState';
import { cidsIn, picturesWithLetter } from './letterPictures';

export interface Quote extends Required<Pick<MessageDraft, 'resendContent' | 'quotedIds'>>, Carried {}

const NOTHING: Carried = { files: [], failures: [] };

async function attachmentsOf(
  { id, content, containFiles }: MailMessage,
  hasFiles: boolean,
): Promise<Carried> {
  // Without `hasFiles`, only the pictures shown in the text are taken.
  const shown = new Set(cidsIn(content ?? '').flatMap(cidCandidates));
  const isShown = ({ contentId }: Pick<AttachedFile, 'contentId'>) => shown.has(contentId ?? '');
  if (!hasFiles && shown.size === 0) return NOTHING;
  const letter = { id, containFiles: hasFiles ? containFiles : 0 };
  const { files, failures } = await carryAttachments(letter, (file) => hasFiles || isShown(file));
  const named = files.map((file) => ({
    ...file,
    contentId: isShown(file) ? addLetterToCid(file.contentId!, id) : undefined,
  }));
  return { files: named, failures };
}

/** Copies the style sheets from the head of a letter into its body. The composer needs them to find and remove hidden text. */
function withSheets(content: string): string {
  const body = findBodyTag(content);
  if (!body) return content;
  const start = body.index + body[0].length;
  // Leave out style sheets in conditional comments: they are meant for one mail program and would hide text for all others.
  const parts = content.slice(0, body.index).match(/<!--[\s\S]*?-->|<style[\s\S]*?<\/style>/gi) ?? [];
  const sheets = parts.filter((part) => !part.startsWith('<!'));
  return content.slice(0, start) + sheets.join('') + content.slice(start);
}

/** The user may not notice an empty quotation below a long text, so this error is shown. */
const notOpened = ({ Subject }: MailMessage): ErrorMsg => ({
  title: 'Исходное письмо не расшифровано, его текста в цитате нет',
  text: Subject || 'Без темы',
  service: SECTION.mail,
  timestamp: timestampOf(),
});

/**
 * Quotes letters, given from the newest to the oldest, with the pictures in their texts and, if `hasFiles`, all attachments.
 * Attachments that cannot be read are reported in `failures`, for the tab of the new letter.
 */
export async function quoteLetters(found: readonly MailMessage[], hasFiles: boolean): Promise<Quote> {
  const letters = await Promise.all(found.map((letter) => decryptLetter(letter).catch(() => letter)));
  const texts = letters.map((letter) =>
    quoteLetter(
      { ...letter, content: withSheets(picturesWithLetter(letter.content ?? '', letter.id)) },
      timeWithOffset(letter.Date),
      letters.length > 1,
    ),
  );
  const carried = await Promise.all(
    letters.map((letter) =>
      attachmentsOf(letter, hasFiles).catch((error: unknown) => ({ files: [], failures: toNotices(error) })),
    ),
  );
  return {
    resendContent: texts.join(' '),
    quotedIds: letters.map(({ id }) => id),
    files: carried.flatMap(({ files }) => files),
    failures: [
      ...letters.filter(isStillEncrypted).map(notOpened),
      ...carried.flatMap(({ failures }) => failures),
    ],
  };
}
