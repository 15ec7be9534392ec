import { join } from 'node:path';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import type { ListedAttachment } from '../../../types/messageAttachment';
import { isFileExists } from '../../files';
import { dataBase } from '../../singletons';

/**
 * An attachment of a draft as its next version takes it: there is no need that the file is as it was when it was attached, since the
 * draft can be put right before it goes out. One that has gone from its place is taken from the earlier versions: they may have
 * the only copy, and go.
 */
export async function asStored(
  attachment: MessageAttachmentInput,
  attaches: readonly MessageAttachmentInput[],
  versions: readonly number[],
): Promise<MessageAttachmentInput> {
  const taken = { ...attachment, attached: undefined };
  const { path, content } = taken;
  if (content || !path || (await isFileExists(path))) return taken;
  const stored = findStored(attachment, attaches, versions);
  return stored ? { ...taken, path: join(DEFAULT_ATTACHMENTS_DIR, stored.contentPath!) } : taken;
}

/** Files from different folders can have one name and size: they are told apart by their order, or not at all. */
function findStored(
  attachment: MessageAttachmentInput,
  attaches: readonly MessageAttachmentInput[],
  versions: readonly number[],
): ListedAttachment | undefined {
  const { name, attached } = attachment;
  const alike = attaches.filter((one) => one.name === name && one.attached?.size === attached?.size);
  const found = versions
    .map((id) =>
      dataBase
        .getAttachesInfo(id)
        .filter(
          ({ filename, size, contentPath }) => contentPath && filename === name && size === attached?.size,
        ),
    )
    .findLast((files) => files.length > 0);
  return found && found.length <= alike.length ? found[alike.indexOf(attachment)] : undefined;
}
