import type { DataBase } from '../src/backend/database';
import { meantCids, parseCidAddress } from '../src/shared/cidAddress';

type Images = Pick<DataBase, 'getInlineAttachmentByCid' | 'getPreviewIdByAttachmentCid'>;

/** Rebuilds the attachments of a letter from its source. */
export type ReloadAttachments = (previewId: number) => Promise<unknown>;

/** Finds the bytes behind "cid:" addresses; nothing when there are none. */
export function inlineImages(images: Images, reloadAttachments: ReloadAttachments = async () => {}) {
  const reloading = new Map<number, ReturnType<ReloadAttachments>>();

  /** A letter shows many pictures at once: one reload serves them all. */
  function reload(previewId: number): ReturnType<ReloadAttachments> {
    const running =
      reloading.get(previewId) ?? reloadAttachments(previewId).finally(() => reloading.delete(previewId));
    reloading.set(previewId, running);
    return running;
  }

  return async (address: string): Promise<Uint8Array | undefined> => {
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
    const letter = previewId ?? names.map((name) => images.getPreviewIdByAttachmentCid(name)).find(Boolean);
    // While a letter is reloaded, its pictures belong to none.
    await (letter ? reload(letter) : Promise.all(reloading.values()));
    return find();
  };
}
