import type { Message } from '../types';
import { HelperProcess } from './HelperProcess';
import { thisSystem } from './thisSystem';

/**
 * Shows a message in a dialog of the system, which needs no browser. Resolves when it is on the screen, where it stays until the
 * user closes it, even after this process ends. On Windows, resolves only when the user has closed it.
 */
export async function showMessage(message: Message): Promise<void> {
  const helper = new HelperProcess(
    thisSystem.helper,
    () => {},
    () => {},
  );
  await helper.call('message', message).finally(() => helper.close());
}
