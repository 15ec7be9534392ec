import type { Start } from '../../platform/shell';
import { postCancel } from '../../src/backend/webApi/serviceTransport';
import { PendingOperations } from '../webCommands/PendingOperations';

/** The program does not come up: web services hear that nothing comes of what these starts have ordered. */
export async function rejectLaunchCommands(starts: readonly Start[]): Promise<void> {
  const orders = new PendingOperations(postCancel);
  orders.giveUp(starts);
  await orders.allAnswered();
}
