import { copiedImageCid, cidCandidates, parseCidAddress } from '../../../shared/mail/cidAddress';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import { unwrapResult } from '../../requests/unwrapResult';
import { requestMain } from '../../requests/requestMain';
import type { AttachedFile } from '../messagesState';
import { cidsIn } from './letterPictures';

interface Texts {
  readonly content: string;
  /** HTML of the mail signature. */
  readonly signature?: string;
  /** HTML of the quoted letters. */
  readonly quoted?: string;
  /** Row id of the stored draft, if there is one. */
  readonly msgId?: number;
}

/** Returns the attachments of a letter: its files, and each picture that its texts show. */
export async function attachmentsFor(
  files: readonly AttachedFile[],
  { content, signature = '', quoted = '', msgId }: Texts,
): Promise<MessageAttachmentInput[]> {
  const signCids = cidsIn(signature);
  // Pictures that were copied into the signature from a letter are not stored with the signatures of the account, so look them up
  // like those of the text.
  const messageCids = [...cidsIn(content), ...signCids.filter((cid) => copiedImageCid(cid) !== cid)];
  const images =
    signCids.length + messageCids.length > 0
      ? (unwrapResult(await requestMain('getInlineAttachesFromDB', { signCids, messageCids, msgId })) ?? [])
      : [];
  const pictures = new Map(
    images.map(({ name, content: bytes, contentId }) => [contentId, { name, content: bytes, contentId }]),
  );
  const [own, ofOthers] = [messageCids, cidsIn(quoted)].map((cids) => {
    const shown = new Set(cids.flatMap(cidCandidates));
    return (cid: string) => cidCandidates(cid).some((one) => shown.has(one));
  });
  for (const { name, content: bytes, contentId } of files) {
    if (!contentId) continue;
    const add = (sentAs: string) => pictures.set(sentAs, { name, content: bytes ?? '', contentId: sentAs });
    // The `contentId` of a picture from a quoted letter is like "logo?letter=5". Text that the user has copied from the quotation
    // shows the same picture as "logo", so look for both.
    const { cid = contentId } = parseCidAddress(`cid:${contentId}`) ?? {};
    if (own!(cid)) add(cid);
    if (ofOthers!(contentId) || own!(contentId)) add(copiedImageCid(contentId));
  }
  return [
    ...files
      .filter(({ contentId }) => !contentId)
      .map(({ name, content: bytes, path, size, mtime }) => ({
        name,
        path,
        content: bytes ?? undefined,
        attached: path ? { path, size, mtime } : undefined,
      })),
    ...pictures.values(),
  ];
}
