import type { DataBase } from '../../src/backend/database';
import { cidCandidates, parseCidAddress } from '../../src/shared/mail/cidAddress';
import { isTooLargeToShow } from '../../src/shared/files/pictures';
import type { StoredAttachment } from '../../src/types/messageAttachment';

type Images = Pick<DataBase, 'getInlineAttachmentByCid'>;

/**
 * Reads the attachments of a letter in the backend worker. Only the worker can read attachments of encrypted letters, and restore
 * attachments that are missing in the database.
 */
export type ReadAttachments = (previewId: number) => Promise<readonly StoredAttachment[]>;

/** Returns a function that finds the picture for a "cid:" address. */
export function inlineImages(images: Images, readAttachments: ReadAttachments) {
  const reading = new Map<number, ReturnType<ReadAttachments>>();

  /** A page requests all pictures of a letter at once, so these requests share one call of `readAttachments`. */
  function read(previewId: number): ReturnType<ReadAttachments> {
    const running =
      reading.get(previewId) ?? readAttachments(previewId).finally(() => reading.delete(previewId));
    reading.set(previewId, running);
    return running;
  }

  const findImage = async (address: string): Promise<Uint8Array | undefined> => {
    const { cid, previewId } = parseCidAddress(address) ?? {};
    if (!cid) return undefined;
    const names = cidCandidates(cid);
    const find = () => {
      for (const name of names) {
        const bytes = images.getInlineAttachmentByCid(name, previewId);
        if (bytes?.length) return bytes;
      }
      return undefined;
    };
    const found = find();
    if (found) return found;
    if (!previewId) return undefined;
    const attachments = await read(previewId);
    const content = attachments.find(({ contentId }) => contentId && names.includes(contentId))?.content;
    return content ? Buffer.from(content, 'base64') : find();
  };

  return async (address: string): Promise<Uint8Array | undefined> => {
    const image = await findImage(address);
    return image && isTooLargeToShow(image) ? undefined : image;
  };
}
