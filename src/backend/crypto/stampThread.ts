/** Worker thread that prints stamps on PDF documents. Hundreds of pages would block the calling process. */
import { answerCalls } from '../../../platform/threads/answerCalls';
import { asErrorMsg } from '../failure';
import { type StampedDocument, type PdfStampOptions, stampDocument } from './stampDocument';

const answer = (result: StampedDocument) => ({ result });

answerCalls((message) =>
  stampDocument(message as PdfStampOptions).then(
    (bytes) => answer({ bytes }),
    // Only `Error` objects can be thrown to another thread. Error records are returned as a result.
    (error: unknown) =>
      error instanceof Error ? { error } : answer({ error: asErrorMsg(error, 'stampToFile', {}) }),
  ),
);
