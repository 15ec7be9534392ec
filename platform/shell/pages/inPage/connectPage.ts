/*
 * Builds both ends of the page's message link. What scripts pass to `link` leaves through `tell`;
 * calls on `ear` bring messages in, which go to the listeners or wait in `early`. A file path
 * takes a round trip: `tell` sends an id, `ear.file` hands out the file for it, and `ear.path`
 * settles the promise.
 */
import type { PageLink } from '../../types';
import type { PageParts } from '../pageSource';
import type { PageEar, PageSetup, Tell } from '../pageProtocol';

/** Connects the page to the Node.js process: carries messages in both directions, and asks for the paths of files. */
export function connectPage(
  setup: PageSetup,
  parts: PageParts,
  tell: Tell,
): { link: PageLink; ear: Omit<PageEar, 'menu'> } {
  const toText = (bytes: Uint8Array): string => {
    const quick = bytes as Uint8Array & { toBase64?(): string };
    if (quick.toBase64) return quick.toBase64();
    let text = '';
    // Spreading a big array into one call can exceed the engine's argument limit; 70,000 bytes
    // take three calls.
    for (let at = 0; at < bytes.length; at += 0x8000) {
      text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
    }
    return btoa(text);
  };
  const fromText = (text: string): Uint8Array => Uint8Array.from(atob(text), (c) => c.charCodeAt(0));

  const listeners = new Map<string, Set<(data: unknown) => void>>();
  /** Messages that arrived before the page's scripts added a listener. Dropped once the page has loaded. */
  let early: { name: string; data: unknown }[] | undefined = [];
  // The timeout lets the other "load" handlers run first, so listeners they add still get held
  // messages.
  window.addEventListener('load', () => setTimeout(() => (early = undefined), 0));
  let pieces: string[] = [];
  const files = new Map<number, { file: File; resolve: (path: string) => void }>();
  let nextFile = 1;

  return {
    link: {
      isFrameless: setup.isFrameless,
      send(name, data) {
        if (!parts.isNameAllowed(setup.toMain, name)) return false;
        tell({ kind: 'message', name, data: parts.packBytes(data, toText) });
        return true;
      },
      listen(name, listener) {
        if (!parts.isNameAllowed(setup.toPage, name)) return undefined;
        const all = listeners.get(name) ?? new Set();
        listeners.set(name, all.add(listener));
        const missed = early?.filter((held) => held.name === name) ?? [];
        early = early?.filter((held) => held.name !== name);
        for (const { data } of missed) listener(data);
        return () => {
          all.delete(listener);
          // Calling this function again must not delete a newer set that a later `listen` stored
          // under the name.
          if (all.size === 0 && listeners.get(name) === all) listeners.delete(name);
        };
      },
      filePath: (file) =>
        new Promise((resolve) => {
          files.set(nextFile, { file, resolve });
          tell({ kind: 'path', id: nextFile++ });
        }),
    },
    ear: {
      piece: (text) => void pieces.push(text),
      message(name, packed, length) {
        const text = pieces.join('');
        // Emptied even if the message is skipped, or leftovers would spoil the next long one.
        pieces = [];
        // If the page was reloaded in the middle of a long message, chunks are missing: skip the message.
        if (length !== undefined && text.length !== length) return;
        const whole: unknown = length === undefined ? packed : JSON.parse(text);
        const data = parts.unpackBytes(whole, fromText);
        const all = listeners.get(name);
        // Iterates over a copy, so a listener added during delivery does not get this message.
        if (all?.size) for (const listener of [...all]) listener(data);
        else early?.push({ name, data });
      },
      file: (id) => files.get(id)?.file,
      path(id, path) {
        files.get(id)?.resolve(path);
        files.delete(id);
      },
    },
  };
}
