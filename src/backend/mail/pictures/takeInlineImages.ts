import {
  copiedImageCid,
  cidCandidates,
  parseCidAddress,
  addLetterToCid,
} from '../../../shared/mail/cidAddress';
import type { InlineImagesQuestion } from '../../../types/fileRequests';
import type { InlineImage } from '../../../types/messages';
import type { DataBase } from '../../database';

type Images = Pick<
  DataBase,
  'getAllMessageCids' | 'getMessageInlineAttach' | 'getSignInlineAttach' | 'removeMessageInlineAttach'
>;

const NO_LETTER = -1;

/** Returns a new content id for an image copied from another letter, since two letters may use the same id. */
const carried = (cid: string, previewId: number): string => copiedImageCid(addLetterToCid(cid, previewId));

/**
 * Yields the images that a letter is sent with: those of the signature, then its own. Deletes stored images that the text of
 * the letter no longer shows.
 */
export function* takeInlineImages(
  store: Images,
  { signCids, messageCids, msgId }: InlineImagesQuestion,
): Generator<InlineImage> {
  const shown = messageCids.map((name) => {
    const { cid = name, previewId } = parseCidAddress(`cid:${name}`) ?? {};
    const cids = cidCandidates(cid);
    return { cids, previewId, sentAs: previewId ? cids.map((one) => carried(one, previewId)) : cids };
  });
  if (msgId) {
    const kept = new Set(shown.flatMap(({ sentAs }) => sentAs));
    for (const cid of store.getAllMessageCids(msgId) ?? []) {
      if (cid && !kept.has(cid)) store.removeMessageInlineAttach(cid, msgId);
    }
  }
  for (const cid of signCids) {
    const image = store.getSignInlineAttach(cid);
    if (image) yield image;
  }
  const find = (cids: readonly string[], letter: number) =>
    cids.map((cid) => store.getMessageInlineAttach(cid, letter)).find(Boolean);
  for (const { cids, previewId, sentAs } of shown) {
    const copied = previewId && find(cids, previewId);
    if (copied) yield { ...copied, contentId: carried(copied.contentId, previewId) };
    else {
      // A letter that is not stored yet has only images that were inserted while writing it.
      const image = find(sentAs, msgId || NO_LETTER);
      if (image) yield image;
    }
  }
}
