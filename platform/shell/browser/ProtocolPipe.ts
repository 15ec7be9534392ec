/*
 * Carries commands to a browser and answers and events back, as JSON over a pair of streams. Each
 * command gets a number and waits in a map until the answer with that number comes in; a message
 * without a number is an event and goes to the listeners of its method. When the input closes or
 * either stream fails, waiting commands are rejected and later ones are refused at once, so that
 * no caller waits for an answer that cannot come.
 */
import type { Readable, Writable } from 'node:stream';
import type { Commands, Events } from './protocol';

interface Waiting {
  readonly resolve: (result: never) => void;
  readonly reject: (reason: Error) => void;
  readonly method: string;
}

type Listener = (params: never) => void;

/** Error of commands that get no answer because the browser has ended. */
export class BrowserGone extends Error {
  constructor(method: string) {
    super(`${method}: the browser is gone`);
  }
}

/** JSON messages ended by a zero byte, over the two pipes that the browser was started with. */
export class ProtocolPipe {
  #nextId = 1;
  #isClosed = false;
  readonly #waiting = new Map<number, Waiting>();
  /**
   * The key is the event name alone for all pages, or name, space and session for one page. `on`,
   * `forget` and `#receive` must build it alike.
   */
  readonly #listeners = new Map<string, Set<Listener>>();
  readonly #output: Writable;

  constructor(input: Readable, output: Writable) {
    this.#output = output;
    // Bytes of a message whose end has not arrived. They are decoded only when complete, because a
    // chunk can end in the middle of a UTF-8 character.
    let pieces: Buffer[] = [];
    input.on('data', (chunk: Buffer) => {
      let from = 0;
      // A chunk with two whole messages and the start of a third runs this loop twice and leaves
      // the rest in `pieces`.
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
        pieces.push(chunk.subarray(from, end));
        const text = Buffer.concat(pieces).toString('utf8');
        pieces = [];
        from = end + 1;
        this.#receive(text);
      }
      if (from < chunk.length) pieces.push(chunk.subarray(from));
    });
    input.on('close', () => this.#close());
    input.on('error', () => this.#close());
    output.on('error', () => this.#close());
  }

  send<K extends keyof Commands>(
    method: K,
    params: Commands[K][0],
    session?: string,
  ): Promise<Commands[K][1]> {
    if (this.#isClosed) return Promise.reject(new BrowserGone(method));
    const id = this.#nextId++;
    return new Promise((resolve, reject) => {
      // Stored before the write, so that the answer finds its entry.
      this.#waiting.set(id, { resolve, reject, method });
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`);
    });
  }

  /** Listens to an event of all pages, or only of the page with this session. Returns a function that removes the listener. */
  on<K extends keyof Events>(event: K, listener: (params: Events[K]) => void, session?: string): () => void {
    const key = session ? `${event} ${session}` : event;
    const listeners = this.#listeners.get(key) ?? new Set();
    this.#listeners.set(key, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  /** Removes the listeners of a page that no longer exists. */
  forget(session: string): void {
    for (const key of this.#listeners.keys()) if (key.endsWith(` ${session}`)) this.#listeners.delete(key);
  }

  #receive(text: string): void {
    const message = JSON.parse(text) as {
      id?: number;
      result?: never;
      error?: { message: string; data?: string };
      method?: string;
      params?: never;
      sessionId?: string;
    };
    if (message.id === undefined) {
      const { method = '', sessionId, params } = message;
      const ofAll = this.#listeners.get(method) ?? [];
      const ofPage = (sessionId && this.#listeners.get(`${method} ${sessionId}`)) || [];
      // The copy keeps the round unchanged when a listener adds or removes others.
      for (const listener of [...ofAll, ...ofPage]) listener(params as never);
      return;
    }
    const waiting = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (!message.error) waiting?.resolve(message.result as never);
    else
      waiting?.reject(new Error(`${waiting.method}: ${message.error.message} ${message.error.data ?? ''}`));
  }

  /**
   * Can run twice, for an error and then the close; the second time the map is empty.
   */
  #close(): void {
    this.#isClosed = true;
    for (const { reject, method } of this.#waiting.values()) {
      reject(new BrowserGone(method));
    }
    this.#waiting.clear();
  }
}
