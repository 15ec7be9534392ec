/** A thread that stamps documents: hundreds of pages take longer than others can be kept waiting. */
import { answerCalls } from '../../../platform/crypto/threads/answerCalls';
import { asErrorMsg } from '../failure';
import { type StampedDocument, type StampOrder, stampDocument } from './stampDocument';

answerCalls(async (message) => {
  const result: StampedDocument = await stampDocument(message as StampOrder).then(
    (bytes) => ({ bytes }),
    // Records cannot be thrown from one thread into another.
    (error: unknown) => ({ error: asErrorMsg(error, '', {}) }),
  );
  return { result };
});
