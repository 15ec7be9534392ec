import type { ProtocolPipe } from '../browser/ProtocolPipe';
import type { PausedRequest } from '../browser/protocol';
import type { Resource, ResourceRequest } from '../types';

/**
 * Content-Security-Policy of all pages. Scripts may come only from the program itself, so that HTML injected into a page cannot
 * run any. Images may have any address, because `answerRequests` answers all requests itself and none reaches the network.
 */
const POLICY = [
  "default-src 'self' blob: data:",
  "script-src 'self' 'wasm-unsafe-eval' blob:",
  "style-src 'self' 'unsafe-inline'",
  'img-src * blob: data: cid:',
  "object-src 'none'",
  "base-uri 'none'",
].join('; ');

export interface RequestRules {
  /** Whether a page, or a frame in it, may load this document. */
  mayOpen(request: PausedRequest): boolean | Promise<boolean>;
  find(request: ResourceRequest): Promise<Resource | undefined>;
}

/** Answers every request of the browser's pages, so that none reaches the network. */
export function answerRequests(pipe: ProtocolPipe, rules: RequestRules): void {
  const answer = async (paused: PausedRequest): Promise<void> => {
    const { requestId, request, resourceType } = paused;
    // Data that a page has created, and the browser's internal pages.
    if (/^(blob|data|about|chrome|chrome-extension|devtools):/.test(request.url)) {
      await pipe.send('Fetch.continueRequest', { requestId });
      return;
    }
    if (resourceType === 'Document' && !(await rules.mayOpen(paused))) {
      await pipe.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const parts = request.postDataEntries?.map(({ bytes = '' }) => Buffer.from(bytes, 'base64'));
    const found = await rules
      .find({ url: request.url, method: request.method, ...(parts && { body: Buffer.concat(parts) }) })
      .catch((error: unknown): Resource => {
        console.error(`request of a page failed: ${request.url.slice(0, 200)}:`, error);
        return { status: 500 };
      });
    const { status = 200, type = 'application/octet-stream', body = '' } = found ?? { status: 404 };
    await pipe.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: [
        { name: 'Content-Type', value: type },
        { name: 'Content-Security-Policy', value: POLICY },
        { name: 'X-Content-Type-Options', value: 'nosniff' },
        { name: 'Cache-Control', value: 'no-store' },
      ],
      body: (typeof body === 'string' ? Buffer.from(body) : asBuffer(body)).toString('base64'),
    });
  };
  // The page may have closed before its answer is ready.
  pipe.on('Fetch.requestPaused', (paused) => void answer(paused).catch(() => {}));
}

const asBuffer = (bytes: Uint8Array): Buffer => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
