import { carriedCid, meantCids, parseCidAddress } from '../../../shared/mail/cidAddress';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import { dataOf } from '../../requests/dataOf';
import { requestMain } from '../../requests/requestMain';
import type { AttachedFile } from '../messagesState';
import { cidsIn } from './letterPictures';

interface Texts {
  readonly content: string;
  /** The mail signature that goes along. */
  readonly signature?: string;
  /** The quoted letters that go along. */
  readonly quoted?: string;
  /** Of the stored draft, if there is one. */
  readonly msgId?: number;
}

/** What goes with a letter: its files, and the pictures that its texts show, each once. */
export async function attachmentsFor(
  files: readonly AttachedFile[],
  { content, signature = '', quoted = '', msgId }: Texts,
): Promise<MessageAttachmentInput[]> {
  const signCids = cidsIn(signature);
  // What was copied into the signature from a letter is no picture of the account's.
  const messageCids = [...cidsIn(content), ...signCids.filter((cid) => carriedCid(cid) !== cid)];
  const images =
    signCids.length + messageCids.length > 0
      ? (dataOf(await requestMain('getInlineAttachesFromDB', { signCids, messageCids, msgId })) ?? [])
      : [];
  const pictures = new Map(
    images.map(({ name, content: bytes, contentId }) => [contentId, { name, content: bytes, contentId }]),
  );
  const [own, ofOthers] = [messageCids, cidsIn(quoted)].map((cids) => {
    const shown = new Set(cids.flatMap(meantCids));
    return (cid: string) => meantCids(cid).some((one) => shown.has(one));
  });
  for (const { name, content: bytes, contentId } of files) {
    if (!contentId) continue;
    const add = (sentAs: string) => pictures.set(sentAs, { name, content: bytes ?? '', contentId: sentAs });
    // Taken from the quoted letter into the text, it has lost the mark of its letter.
    const { cid = contentId } = parseCidAddress(`cid:${contentId}`) ?? {};
    if (own!(cid)) add(cid);
    if (ofOthers!(contentId) || own!(contentId)) add(carriedCid(contentId));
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
