import { cidsIn } from '../../../shared/cidAddress';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import { dataOf } from '../../requests/dataOf';
import { requestMain } from '../../requests/requestMain';
import type { AttachedFile } from '../messagesState';

interface Texts {
  readonly content: string;
  /** The mail signature that goes along. */
  readonly signature?: string;
  /** Of the stored draft, if there is one. */
  readonly msgId?: number;
}

/** What goes with a letter: its files, and the pictures that its texts show, each once. */
export async function attachmentsFor(
  files: readonly AttachedFile[],
  { content, signature = '', msgId }: Texts,
): Promise<MessageAttachmentInput[]> {
  const [signCids, messageCids] = [cidsIn(signature), cidsIn(content)];
  const images =
    signCids.length + messageCids.length > 0
      ? (dataOf(await requestMain('getInlineAttachesFromDB', { signCids, messageCids, msgId })) ?? [])
      : [];
  const carried = new Set(images.map(({ contentId }) => contentId));
  return [
    ...files
      .filter(({ contentId }) => !contentId || !carried.has(contentId))
      .map(({ name, content: bytes, path, contentId }) => ({
        name,
        path,
        content: bytes ?? undefined,
        contentId: contentId ?? undefined,
      })),
    ...images.map(({ name, content: bytes, contentId }) => ({ name, content: bytes, contentId })),
  ];
}
