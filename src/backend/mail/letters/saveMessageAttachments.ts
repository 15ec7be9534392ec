import { readFile } from 'node:fs/promises';
import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { MessageAttachment } from '../../../types/messageAttachment';
import { asErrorMsg } from '../../failure';
import { inTurn } from '../../sideBySide';
import { dataBase } from '../../singletons';

interface Attachments {
  readonly previewId: number;
  readonly attachments: readonly Attachment[];
  readonly isDecrypted: boolean;
  readonly htmlInlineAttachments: readonly Attachment[];
}

/**
 * Stores the attachments of a letter that are not stored yet, and how many there are. Those that came out of an encrypted
 * letter (`isDecrypted`) are never written to a file. Gives the failures.
 */
export const saveMessageAttachments = (
  previewId: number,
  attachments: readonly Attachment[],
  isDecrypted: boolean,
  htmlInlineAttachments: readonly Attachment[],
): Promise<readonly ErrorMsg[]> =>
  // Two at once would store everything twice.
  saveInTurn({ previewId, attachments, isDecrypted, htmlInlineAttachments });

const saveInTurn = inTurn(({ previewId }: Attachments) => String(previewId), saveAttachments);

interface Described {
  readonly filename?: string | null;
  readonly size?: number | null;
}

const isSame = (one: Described, other: Described): boolean =>
  one.filename === other.filename && one.size === other.size;

async function saveAttachments(letter: Attachments): Promise<readonly ErrorMsg[]> {
  const { previewId, attachments, isDecrypted, htmlInlineAttachments } = letter;
  const errorMsgs: ErrorMsg[] = [];
  const tryTo = async (title: string, work: () => unknown) => {
    try {
      await work();
    } catch (error) {
      errorMsgs.push(asErrorMsg(error, 'saveMessageAttachments', { title }));
    }
  };
  const save = async (attachment: Attachment, contentId?: string) =>
    dataBase.saveAttachment(
      { ...(await toStore(attachment, isDecrypted)), previewId, contentId },
      isDecrypted,
    );
  const stored = dataBase.getAttachesInfo(previewId);
  // Parts that the text shows are always stored anew.
  const ordinary = stored.filter(({ contentId }) => !contentId);
  const kept = ordinary.filter((row) => attachments.some((attachment) => isSame(row, attachment)));
  for (const row of stored)
    if (!kept.includes(row))
      await tryTo(`Не удалось удалить файл ${row.filename}`, () => dataBase.deleteAttachment(row.id));
  for (const attachment of attachments)
    if (!kept.some((row) => isSame(row, attachment)))
      await tryTo(`Не удалось сохранить приложенный файл ${attachment.filename}`, () => save(attachment));
  await tryTo('Не удалось сохранить приложения к письму', () =>
    dataBase.updateMsgAttachCount(previewId, attachments.length),
  );
  for (const part of htmlInlineAttachments)
    await tryTo(`Не удалось сохранить вложение ${part.filename}`, () => save(part, part.contentID));
  return errorMsgs;
}

/** What was decrypted is remembered as text, whatever its size: a file would keep it in the clear. */
async function toStore(
  attachment: Attachment,
  isDecrypted: boolean,
): Promise<Omit<MessageAttachment, 'previewId'>> {
  const { filename, size, mimeType: contentType } = attachment;
  const described = { filename, size, contentType };
  if ('content' in attachment) {
    const { buffer, byteOffset, byteLength } = attachment.content;
    return { ...described, content: Buffer.from(buffer, byteOffset, byteLength).toString('base64') };
  }
  const { file } = attachment;
  return { ...described, ...(isDecrypted ? { content: await readFile(file, 'base64') } : { file }) };
}
