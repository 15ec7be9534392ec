/*
 * Connects the messages of a page to the handlers of this folder. The handler groups are joined
 * into one table keyed by request name, and `pageAnswerer` looks each message up in it, runs the
 * handler and sends the result or the errors back to the window it came from. Calls for the worker
 * skip the table and go to the router.
 */
import type { ShellWindow } from '../../platform/shell';
import { toErrorList } from '../../src/backend/backendDriver/setupApiProcessing';
import { joinHandlers } from '../../src/shared/joinHandlers';
import { replyName, WORKER_CALL } from '../../src/types/messages';
import type { BackendCall, Handlers, PageReply, PageRequest, PageRequests } from '../../src/types/messages';
import type { Application } from '../Application';
import { attachmentHandlers } from './attachments';
import { certificateHandlers } from './certificates';
import { contactHandlers } from './contacts';
import { databaseHandlers } from './database';
import { fileHandlers } from './files';
import { frameHandlers } from './frame';
import { journalHandlers } from './journal';
import { preloaderHandlers } from './preloader';
import { printHandlers } from './printing';
import { requestFileHandlers } from './certificateRequestFiles';
import { signatureHandlers } from './signatures';
import { systemHandlers } from './system';
import { vCardHandlers } from './vCards';

/**
 * `contactHandlers` and `databaseHandlers` take no `app`; the other groups share the one passed
 * in.
 */
const allHandlers = (app: Application): Handlers<PageRequests> =>
  joinHandlers(
    attachmentHandlers(app),
    certificateHandlers(app),
    contactHandlers(),
    databaseHandlers(),
    fileHandlers(app),
    frameHandlers(app),
    journalHandlers(app),
    preloaderHandlers(app),
    printHandlers(app),
    requestFileHandlers(app),
    signatureHandlers(app),
    systemHandlers(app),
    vCardHandlers(app),
  );

/**
 * Returns the function that handles the messages of a page. Each request gets exactly one reply, whose name contains the `id`.
 */
export function pageAnswerer(app: Application) {
  // Built once, outside the returned function, so state that a group keeps in its closure lasts
  // from one message to the next.
  const handlers = allHandlers(app);
  return (window: ShellWindow, name: string, data: unknown): void => {
    if (typeof data !== 'object' || data === null) {
      // Without an object there is no `id` to build a reply name from, so the message is only
      // logged.
      console.error(`${name}: a request expected, got ${String(data)}`);
      return;
    }
    // Has to come before the lookup: a worker call is not answered from here, the router takes it
    // over.
    if (name === WORKER_CALL) {
      app.router.callFromPage(data as BackendCall);
      return;
    }
    const handler = handlers[name as keyof PageRequests] as (params: unknown) => unknown;
    const { id, params } = data as PageRequest;
    // Calling the handler inside `then` turns a synchronous throw into a rejection. A name without
    // a handler ends the same way, as a TypeError, so the page gets `errorMsgs` and does not wait
    // forever.
    void Promise.resolve()
      .then(() => handler(params))
      .then(
        (result): PageReply => ({ result }),
        (error: unknown): PageReply => {
          console.error(`${name} error: `, error);
          return { errorMsgs: toErrorList(error) };
        },
      )
      .then((reply) => window.send(replyName(name, id), reply))
      // If the result cannot be serialized, the page still needs a reply.
      .catch((error: unknown) => window.send(replyName(name, id), { errorMsgs: toErrorList(error) }));
  };
}
