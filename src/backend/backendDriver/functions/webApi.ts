/*
 * Thin adapters that pass each call to the command modules and answer with an empty object. Except
 * for `noteServed`, they wait for the work to end, so a rejection reaches the caller instead of an
 * answer.
 */
import type { WebApiWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { runCommand } from '../../webApi/runCommand';
import { cancelServiceCommands, cancelCommandsOf, noteServed } from '../../webApi/runningCommands';

/** Functions for the commands that web services and local programs send as URLs. */
export const webApiFunctions: WorkerHandlers<WebApiWorkerFunctions> = {
  handleAPICalls: async (call) => {
    await runCommand(call);
    return {};
  },
  noteServed: (key) => {
    noteServed(key);
    return {};
  },
  callOffOrders: async ({ isEnding }) => {
    await cancelServiceCommands(isEnding);
    return {};
  },
  endOrdersOf: async (hostname) => {
    await cancelCommandsOf(hostname);
    return {};
  },
};
