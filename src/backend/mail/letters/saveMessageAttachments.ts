import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { NewAttachment } from '../../database/attachments/saveAttachment';
import { asErrorMsg } from '../../failure';
import { serializeByKey } from '../../concurrency';
import { dataBase } from '../../singletons';

export interface LetterAttachments {
  readonly previewId: number;
  readonly attachments: readonly Attachment[];
  /** The attachments come from an encrypted letter, so they are never written to a file. */
  readonly isDecrypted: boolean;
  readonly htmlInlineAttachments: readonly Attachment[];
}

/**
 * Stores the attachments of a letter that are not stored yet, and how many it has. Deletes stored ones that the letter no
 * longer has. With `isDecrypted`, nothing is written to a file. Returns the failures.
 */
export async function saveMessageAttachments(
  previewId: number,
  attachments: readonly Attachment[],
  isDecrypted: boolean,
  htmlInlineAttachments: readonly Attachment[],
): Promise<readonly ErrorMsg[]> {
  const letter = { previewId, attachments, isDecrypted, htmlInlineAttachments };
  const errorMsgs = (await saveAttachmentsOfMany([letter]))[0]!;
  try {
    dataBase.updateMsgAttachCount(previewId, attachments.length);
    return errorMsgs;
  } catch (error) {
    const title = 'Не удалось сохранить приложения к письму';
    return [...errorMsgs, asErrorMsg(error, 'saveMessageAttachments', { title })];
  }
}

/**
 * Like `saveMessageAttachments`, but much faster for many letters. The caller has to store the number of attachments. Returns
 * the failures of each letter.
 */
export const saveAttachmentsOfMany = serializeByKey(
  // The same key for all calls, so that they run one after another: two calls for one letter would store its attachments twice.
  () => '',
  async (letters: readonly LetterAttachments[]): Promise<(readonly ErrorMsg[])[]> => {
    const plans = [];
    for (const letter of letters) plans.push(await prepare(letter));
    const wanted = plans.flatMap(({ toSave }) => toSave);
    const saved = await dataBase.saveAttachments(wanted);
    saved.forEach((row, index) => row.status === 'rejected' && wanted[index]!.fail(row.reason));
    return plans.map(({ errorMsgs }) => errorMsgs);
  },
);

type Fail = (error: unknown) => void;

/** Deletes stored attachments that the letter no longer has, and returns those that are still to be stored. */
async function prepare({ previewId, attachments, isDecrypted, htmlInlineAttachments }: LetterAttachments) {
  const errorMsgs: ErrorMsg[] = [];
  const fail =
    (title: string): Fail =>
    (error) =>
      void errorMsgs.push(asErrorMsg(error, 'saveMessageAttachments', { title }));
  const stored = dataBase.getAttachesInfo(previewId);
  const rowsOf = ({ filename, size }: Attachment, contentId = '') =>
    stored.filter(
      (row) => row.filename === filename && row.size === size && (row.contentId ?? '') === contentId,
    );
  // Inline images of unencrypted letters are always stored again, so their old rows are not kept.
  const pictures = isDecrypted ? htmlInlineAttachments : [];
  const kept = new Set([
    ...attachments.flatMap((attachment) => rowsOf(attachment)),
    ...pictures.flatMap((part) => rowsOf(part, part.contentID)),
  ]);
  for (const row of stored)
    if (!kept.has(row))
      await dataBase.deleteAttachment(row.id).catch(fail(`Не удалось удалить файл ${row.filename}`));

  const toSave: (NewAttachment & { readonly fail: Fail })[] = [];
  const remembered = new Set<number>();
  const plan = (attachment: Attachment, title: string, contentId?: string) => {
    const rows = rowsOf(attachment, contentId).filter((row) => kept.has(row));
    const row = rows.find(({ id }) => !remembered.has(id)) ?? rows[0];
    if (row && !isDecrypted) return;
    const record = { ...toStore(attachment, isDecrypted), contentId, previewId };
    if (!row) return void toSave.push({ attachment: record, encrypted: isDecrypted, fail: fail(title) });
    dataBase.rememberDecrypted(row.id, record);
    remembered.add(row.id);
  };
  for (const attachment of attachments)
    plan(attachment, `Не удалось сохранить приложенный файл ${attachment.filename}`);
  for (const part of htmlInlineAttachments)
    plan(part, `Не удалось сохранить вложение ${part.filename}`, part.contentID);
  return { errorMsgs, toSave };
}

/**
 * Decrypted attachments are kept in memory, never in a file. Large ones (with `file`) would take too much of it: only their
 * names are stored, and the letter is read again when one is needed.
 */
function toStore(attachment: Attachment, isDecrypted: boolean) {
  const { filename, size, mimeType: contentType } = attachment;
  const described = { filename, size, contentType };
  if ('file' in attachment) return isDecrypted ? described : { ...described, file: attachment.file };
  const { buffer, byteOffset, byteLength } = attachment.content;
  return { ...described, content: Buffer.from(buffer, byteOffset, byteLength).toString('base64') };
}
