import type { DataBase } from '../../src/backend/database';
import { meantCids, parseCidAddress } from '../../src/shared/mail/cidAddress';
import { isTooLargeToShow } from '../../src/shared/files/pictures';
import type { StoredAttachment } from '../../src/types/messageAttachment';

type Images = Pick<DataBase, 'getInlineAttachmentByCid'>;

/**
 * Reads the attachments of a letter where they are all to be had: those of an encrypted one lie in the memory of the worker
 * that has opened it, others may have to be taken out of the letter again.
 */
export type ReadAttachments = (previewId: number) => Promise<readonly StoredAttachment[]>;

/** Finds the bytes behind "cid:" addresses; nothing when there are none. */
export function inlineImages(images: Images, readAttachments: ReadAttachments) {
  const reading = new Map<number, ReturnType<ReadAttachments>>();

  /** A letter shows many pictures at once: they are read once for all. */
  function read(previewId: number): ReturnType<ReadAttachments> {
    const running =
      reading.get(previewId) ?? readAttachments(previewId).finally(() => reading.delete(previewId));
    reading.set(previewId, running);
    return running;
  }

  const findImage = async (address: string): Promise<Uint8Array | undefined> => {
    const { cid, previewId } = parseCidAddress(address) ?? {};
    if (!cid) return undefined;
    const names = meantCids(cid);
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
