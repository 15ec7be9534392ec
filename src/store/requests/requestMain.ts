/*
 * Turns a message exchange with the main process into a promise. Every call listens under a reply
 * name built from its own id.
 */
import { replyName } from '../../types/messages/envelopes';
import type { PageReply, PageRequest, PageRequests, ParamsOf, Result } from '../../types/messages';
import { uuidv4 } from '../../shared/uuidv4';

/** Asks the main process; rejects with the list of error records when the request fails. */
export function requestMain<K extends keyof PageRequests>(
  name: K,
  ...[params]: ParamsOf<PageRequests, K>
): Promise<Result<PageRequests, K>> {
  const id = uuidv4();
  const answer = replyName(name, id);
  return new Promise((resolve, reject) => {
    window.quorvex.getFromMain(answer, (data) => {
      // One reply settles the promise, and no later call reuses this name, so the listener would
      // only pile up.
      window.quorvex.removeAllListeners(answer);
      const reply = data as PageReply;
      // The key alone decides: even an empty list rejects.
      if ('errorMsgs' in reply) reject(reply.errorMsgs);
      else resolve(reply.result as Result<PageRequests, K>);
    });
    window.quorvex.sendToMain(name, { id, params } satisfies PageRequest);
  });
}
