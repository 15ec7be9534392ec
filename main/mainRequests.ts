/*
 * Carries out the requests by which workers change the state of the main process: its window, the
 * busy workers, the pending operations and one permission. A name should pass `isMainRequest`
 * before `runMainRequest` looks it up in the table. Handlers return nothing to the worker.
 */
import type { ChildProcess } from 'node:child_process';
import type { MainRequests, Params } from '../src/types/messages';
import type { Application } from './Application';

type MainRequestHandlers = {
  /**
   * Mapping over the keys makes a request without a handler a compile error.
   */
  readonly [K in keyof MainRequests]: (
    app: Application,
    data: Params<MainRequests, K>,
    worker: ChildProcess,
  ) => void;
};

/** Handlers for the requests of workers to the main process. */
const handlers: MainRequestHandlers = {
  utilShowWindow: (app) => {
    // The window stays hidden while the program quits.
    if (!app.isQuitting) void app.commandWindow.bringUp();
  },
  utilShowClosedWindow: (app) => {
    if (!app.isQuitting) void app.commandWindow.showClosed();
  },
  utilHideWindow: (app, state) => app.commandWindow.putBack(state),
  // The sending process itself is the entry, so a worker marks only itself as busy; the data is
  // ignored.
  addBusyProcess: (app, _, worker) => app.isBusy.push(worker),
  removeBusyProcess: (app, _, worker) => app.isBusy.pop(worker),
  addPendingOperation: (app, operation, worker) => app.pendingAPIOperations.add(operation, worker),
  setPendingOperationMethod: (app, { operationId, method }) =>
    app.pendingAPIOperations.setMethod(operationId, method),
  setPendingOperationAnswered: (app, { operationId, at }) =>
    app.pendingAPIOperations.setAnswered(operationId, at),
  removePendingOperationById: (app, key) => app.pendingAPIOperations.remove(key),
  setAreAllLocalAPICallsAllowed: (app, isAllowed) => {
    app.areAllLocalAPICallsAllowed = isAllowed;
  },
};

/**
 * `in` would also accept inherited names such as `toString`.
 */
export const isMainRequest = (name: string): name is keyof MainRequests => Object.hasOwn(handlers, name);

export function runMainRequest<K extends keyof MainRequests>(
  app: Application,
  name: K,
  data: Params<MainRequests, K>,
  worker: ChildProcess,
): void {
  handlers[name](app, data, worker);
}
