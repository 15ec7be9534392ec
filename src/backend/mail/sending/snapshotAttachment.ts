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
 * An attachment of a draft as its next version takes it. One that has gone from its place, or is another file by now, is taken from
 * the earlier versions: they may have the only copy, and go. Where they have none, what is there now is kept, and `errorMsgs` tell of
 * it: the draft may go out when it is opened again.
 */
export async function snapshotAttachment(
  attachment: MessageAttachmentInput,
  attaches: readonly MessageAttachmentInput[],
  /** What each of the earlier versions has. */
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

/** Files from different folders can have one name and size: they are told apart by their order, or not at all. */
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
