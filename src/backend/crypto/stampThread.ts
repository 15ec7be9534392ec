/** A thread that stamps documents: hundreds of pages take longer than others can be kept waiting. */
import { answerCalls } from '../../../platform/threads/answerCalls';
import { asErrorMsg } from '../failure';
import { type StampedDocument, type PdfStampOptions, stampDocument } from './stampDocument';

const answer = (result: StampedDocument) => ({ result });

answerCalls((message) =>
  stampDocument(message as PdfStampOptions).then(
    (bytes) => answer({ bytes }),
    // Records cannot be thrown from one thread into another.
    (error: unknown) =>
      error instanceof Error ? { error } : answer({ error: asErrorMsg(error, 'stampToFile', {}) }),
  ),
);
