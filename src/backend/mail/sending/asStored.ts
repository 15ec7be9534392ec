import { join } from 'node:path';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import { isFileExists } from '../../files';
import { dataBase } from '../../singletons';

/**
 * An attachment of a draft as its next version takes it: there is no need that the file is as it was when it was attached, since the
 * draft can be put right before it goes out. One that has gone from its place is taken from the earlier versions: they may have
 * the only copy, and go.
 */
export async function asStored(
  { attached, ...attachment }: MessageAttachmentInput,
  versions: readonly number[],
): Promise<MessageAttachmentInput> {
  const { name, path, content } = attachment;
  if (content || !path || (await isFileExists(path))) return attachment;
  const stored = versions
    .flatMap((id) => dataBase.getAttachesInfo(id))
    .findLast(
      ({ filename, size, contentPath }) => contentPath && filename === name && size === attached?.size,
    );
  return stored ? { ...attachment, path: join(DEFAULT_ATTACHMENTS_DIR, stored.contentPath!) } : attachment;
}
