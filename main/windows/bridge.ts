/*
 * Builds the object through which page scripts exchange messages with the main process, by handing
 * their calls to the `link` that `pageScript` supplies. The functions that end subscriptions are
 * kept by channel name, so that they can be counted and stopped together.
 */
import { pageScript } from '../../platform/shell';
import type { WindowBridge } from '../../src/types/bridge';

/** Defines `window.quorvex`. Runs in the page before its own scripts. */
export const bridgeScript = pageScript((link) => {
  const stops = new Map<string, (() => void)[]>();
  const bridge: WindowBridge = {
    sendToMain(name, data) {
      link.send(name, data);
    },
    getFromMain(name, callback) {
      try {
        const stop = link.listen(name, callback);
        // A refused channel is only logged, so the caller gets no exception.
        if (stop) stops.set(name, [...(stops.get(name) ?? []), stop]);
        else console.log(`invalid channel: ${name}`);
      } catch (error) {
        console.log(`error channel ${name}: ${(error as Error).message}`);
      }
    },
    removeAllListeners(name) {
      for (const stop of stops.get(name) ?? []) stop();
      stops.delete(name);
    },
    listenerCount: (name) => stops.get(name)?.length ?? 0,
    filePath: (file) => link.filePath(file),
    isFrameless: link.isFrameless,
  };
  // Page scripts can neither replace the property nor change its methods.
  Object.defineProperty(window, 'quorvex', { value: Object.freeze(bridge) });
}, undefined);
