import type { Start } from '../../platform/shell';
import { postCancel } from '../../src/backend/webApi/serviceTransport';
import { PendingOperations } from '../webCommands/PendingOperations';

/** Tells web services that the commands of these starts are cancelled, because the program ends before it has started. */
export async function rejectLaunchCommands(starts: readonly Start[]): Promise<void> {
  const orders = new PendingOperations(postCancel);
  orders.giveUp(starts);
  await orders.allAnswered();
}
