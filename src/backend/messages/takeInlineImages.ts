import { meantCids, parseCidAddress } from '../../shared/cidAddress';
import type { InlineImagesQuestion } from '../../types/fileRequests';
import type { InlineImage } from '../../types/messages';
import type { DataBase } from '../database';

type Images = Pick<
  DataBase,
  'getAllMessageCids' | 'getMessageInlineAttach' | 'getSignInlineAttach' | 'removeMessageInlineAttach'
>;

/**
 * The pictures that a letter is sent with: those of the signature, then its own. What the text of the letter no longer
 * shows is removed from the store.
 */
export function* takeInlineImages(
  store: Images,
  { signCids, messageCids, msgId }: InlineImagesQuestion,
): Generator<InlineImage> {
  const shown = messageCids.map((name) => {
    const { cid = name, previewId = msgId } = parseCidAddress(`cid:${name}`) ?? {};
    return { cids: meantCids(cid), previewId };
  });
  if (msgId) {
    const kept = new Set(shown.flatMap(({ cids }) => cids));
    for (const cid of store.getAllMessageCids(msgId) ?? []) {
      if (cid && !kept.has(cid)) store.removeMessageInlineAttach(cid, msgId);
    }
  }
  for (const cid of signCids) {
    const image = store.getSignInlineAttach(cid);
    if (image) yield image;
  }
  for (const { cids, previewId } of shown) {
    // A draft may show pictures of the letter that it answers.
    const image = [previewId, undefined]
      .flatMap((letter) => cids.map((cid) => store.getMessageInlineAttach(cid, letter)))
      .find(Boolean);
    if (image) yield image;
  }
}
