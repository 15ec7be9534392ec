import type { Message } from '../types';
import { HelperProcess } from './HelperProcess';
import { thisSystem } from './thisSystem';

/**
 * Shows a message in a dialog of the system's own, which needs no browser. Settles when it is on the screen; it stays
 * until it is read, also after the end of this process. On Windows it settles only then.
 */
export async function showMessage(message: Message): Promise<void> {
  const helper = new HelperProcess(
    thisSystem.helper,
    () => {},
    () => {},
  );
  await helper.call('message', message).finally(() => helper.close());
}
