import { join } from 'node:path';
import { callMainApi } from '../../channel/workerMessages';
import { messageOf } from '../../failure';
import { cleanFileName, writeNewFile } from '../../files';
import { dataBase } from '../../singletons';
import { ApiFailure, DENIED, NotDelivered } from '../ApiFailure';
import { answerService } from '../answerService';
import { askParameters, asRecord, asText } from '../askParameters';
import { askUser } from '../askUser';
import { getDataDiagnostics } from '../getDataDiagnostics';
import { localPath } from '../localPath';
import { isLocal, noteServed, type Command } from '../runningCommands';

const PARAMETERS = 'diagnostics.parameters';

/** Sends information about this computer to a service. The user is asked each time, unless they have allowed it permanently. */
export async function runDiagnostics(command: Command): Promise<void> {
  const isAllowed = dataBase.getPropByNameTrastedService(command.hostname, 'diagnosticBackgroundMode');
  if (!isAllowed && !(await openAPIDiagnosticsDialog(command))) throw new ApiFailure(PARAMETERS, DENIED);
  const { id, result } = await askParameters(command, PARAMETERS, { diagnostic: {} });
  const operation = asRecord(result).operation;
  if (typeof operation !== 'string' && !Array.isArray(operation)) throw noOperation();
  if (operation.length === 0) throw noOperation();
  noteServed(command.key);
  const params = { ...(await getDataDiagnostics(operation)), id };
  const message = JSON.stringify({ jsonrpc: '2.0', method: 'diagnostics.information', params });
  // `isAllowed` means that the user has permitted this permanently and was not asked, so the window may still be hidden. After a
  // question, the window is already open, or the user has closed it again.
  if (isAllowed) callMainApi('utilShowWindow');
  if (!isLocal(command)) {
    await answerService(command, message);
    return;
  }
  const savePath = asText(asRecord(asRecord(asRecord(result).props).localResultParams).savePath);
  if (!savePath) return;
  const path = join(localPath(savePath), cleanFileName(`diagnostics-${command.id}.json`));
  await writeNewFile(path, message).catch((error: unknown) => {
    throw new NotDelivered(messageOf(error));
  });
}

const noOperation = () => new ApiFailure(PARAMETERS, 'Property "operation" can`t empty');

async function openAPIDiagnosticsDialog(command: Command): Promise<boolean> {
  const isStored = Boolean(dataBase.certificateByTrustedService(command.hostname));
  const { action, diagnosticBackgroundMode } = await askUser('diagnostics', command, {
    ...(isStored && { diagnosticBackgroundMode: false }),
  });
  // Store only this setting, because the user may have changed the others of the service in the meantime.
  if (action && isStored && diagnosticBackgroundMode) {
    dataBase.saveTrustedService({ name: command.hostname, diagnosticBackgroundMode });
  }
  return action;
}
