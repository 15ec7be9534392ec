import type { ListedAttachment, StoredAttachment } from '../../../types/messageAttachment';
import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import type { AttachedFile } from '../messagesState';

/** Larger ones go along as files: the window cannot hold them. */
const MOST_IN_WINDOW = 20_000_000;

const toAttachedFile = ({ filename, size, content, contentId }: StoredAttachment): AttachedFile => ({
  name: filename ?? '',
  size: size ?? 0,
  content: content ?? '',
  extname: /\.[^.]*$/.exec(filename ?? '')?.[0] ?? '',
  contentId: contentId ?? undefined,
});

/** Attachments of a stored letter for one that is being written. */
export async function carryAttachments(
  previewId: number,
  isWanted: (file: ListedAttachment) => boolean = () => true,
): Promise<AttachedFile[]> {
  const listed = await invokeBackend('listAttachments', previewId);
  const wanted = listed.filter(isWanted);
  if (wanted.length === 0) return [];
  if (listed.reduce((sum, { size }) => sum + (size ?? 0), 0) <= MOST_IN_WINDOW)
    return (await invokeBackend('getAttachments', previewId)).filter(isWanted).map(toAttachedFile);
  const written = await requestMain('saveFileInTmp', { attachedFiles: wanted });
  return (written ?? []).map(({ path, filename, size, extname, contentId }) => ({
    ...{ path, name: filename, size, extname },
    contentId: contentId ?? undefined,
  }));
}
