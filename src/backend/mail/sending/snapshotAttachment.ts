import { join } from 'node:path';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import type { ErrorMsg } from '../../../types/errors';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import type { ListedAttachment } from '../../../types/messageAttachment';
import { failure } from '../../failure';
import { expectUnchanged, isFileExists } from '../../files';

const isAsAttached = ({ attached }: MessageAttachmentInput): Promise<boolean> =>
  attached
    ? expectUnchanged(attached).then(
        () => true,
        () => false,
      )
    : Promise.resolve(true);

/**
 * Returns an attachment for the next version of a draft. If its file is missing or has changed, uses the copy of an earlier
 * version, which is about to be deleted. If there is none, uses the changed file and adds a warning to `errorMsgs`.
 */
export async function snapshotAttachment(
  attachment: MessageAttachmentInput,
  attaches: readonly MessageAttachmentInput[],
  /** The attachments of each earlier version. */
  versions: readonly (readonly ListedAttachment[])[],
  errorMsgs: ErrorMsg[],
): Promise<MessageAttachmentInput> {
  const taken = { ...attachment, attached: undefined };
  const { name, path, content } = taken;
  if (content || !path) return taken;
  const isThere = await isFileExists(path);
  if (isThere && (await isAsAttached(attachment))) return taken;
  const stored = findStored(attachment, attaches, versions);
  if (stored) return { ...taken, path: join(DEFAULT_ATTACHMENTS_DIR, stored.contentPath!) };
  if (isThere)
    errorMsgs.push(
      failure({
        title: `Файл изменился после прикрепления: ${name}`,
        text: 'В черновике он такой, как сейчас. Проверьте его, прежде чем отправлять письмо',
      }),
    );
  return taken;
}

/**
 * Finds the copy of an attachment that an earlier version of the draft has stored. Files from different folders may have the same
 * name and size: their order tells which is which. If the earlier version has more such files, returns undefined.
 */
function findStored(
  attachment: MessageAttachmentInput,
  attaches: readonly MessageAttachmentInput[],
  versions: readonly (readonly ListedAttachment[])[],
): ListedAttachment | undefined {
  const { name, attached } = attachment;
  const alike = attaches.filter((one) => one.name === name && one.attached?.size === attached?.size);
  const found = versions
    .map((files) =>
      files.filter(
        ({ filename, size, contentPath }) => contentPath && filename === name && size === attached?.size,
      ),
    )
    .findLast((files) => files.length > 0);
  return found && found.length <= alike.length ? found[alike.indexOf(attachment)] : undefined;
}
