import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import type { ErrorMsg } from '../../../types/errors';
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
  const stored = dataBase.getAttachesInfo(previewId);
  const rowsOf = ({ filename, size }: Attachment, contentId = '') =>
    stored.filter(
      (row) => row.filename === filename && row.size === size && (row.contentId ?? '') === contentId,
    );
  // Pictures that lie in files are always stored anew.
  const pictures = isDecrypted ? htmlInlineAttachments : [];
  const kept = new Set([
    ...attachments.flatMap((attachment) => rowsOf(attachment)),
    ...pictures.flatMap((part) => rowsOf(part, part.contentID)),
  ]);
  const remembered = new Set<number>();
  const save = async (attachment: Attachment, contentId?: string) => {
    const rows = rowsOf(attachment, contentId).filter((row) => kept.has(row));
    if (rows.length > 0 && !isDecrypted) return;
    const record = { ...toStore(attachment, isDecrypted), contentId };
    const row = rows.find(({ id }) => !remembered.has(id)) ?? rows[0];
    if (!row) return void (await dataBase.saveAttachment({ ...record, previewId }, isDecrypted));
    dataBase.rememberDecrypted(row.id, record);
    remembered.add(row.id);
  };
  for (const row of stored)
    if (!kept.has(row))
      await tryTo(`Не удалось удалить файл ${row.filename}`, () => dataBase.deleteAttachment(row.id));
  for (const attachment of attachments)
    await tryTo(`Не удалось сохранить приложенный файл ${attachment.filename}`, () => save(attachment));
  await tryTo('Не удалось сохранить приложения к письму', () =>
    dataBase.updateMsgAttachCount(previewId, attachments.length),
  );
  for (const part of htmlInlineAttachments)
    await tryTo(`Не удалось сохранить вложение ${part.filename}`, () => save(part, part.contentID));
  return errorMsgs;
}

/**
 * What was decrypted is remembered, never in a file. Large parts would fill the memory: they are only listed, and whoever
 * wants one gets it out of the letter again.
 */
function toStore(attachment: Attachment, isDecrypted: boolean) {
  const { filename, size, mimeType: contentType } = attachment;
  const described = { filename, size, contentType };
  if ('file' in attachment) return isDecrypted ? described : { ...described, file: attachment.file };
  const { buffer, byteOffset, byteLength } = attachment.content;
  return { ...described, content: Buffer.from(buffer, byteOffset, byteLength).toString('base64') };
}
