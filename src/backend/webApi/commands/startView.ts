/*
 * Asks a service which screen it wants and shows the matching section of certificates in the
 * program's window. The service's word is looked up in a fixed table, and a missing or unknown
 * word ends the command with an error before the window is touched.
 */
import type { CertificateSection } from '../../../types/webApi';
import { callMainApi, sendMessageToRendererChannel } from '../../channel/workerMessages';
import { ApiFailure } from '../ApiFailure';
import { askParameters, asRecord, asText, defaultDiagnostics } from '../askParameters';
import type { Command } from '../runningCommands';

const PARAMETERS = 'startView.parameters';
const SECTIONS: Readonly<Record<string, CertificateSection>> = {
  CERTIFICATES_MY: 'MyAll',
  CERTIFICATES_ADDRESS_BOOK: 'AddressBook',
  CERTIFICATES_CA: 'CaAndRoot',
  CERTIFICATES_ROOT: 'CaAndRoot',
  KEYS: 'KEYS',
};

/** Opens the section of the certificates screen that a service names. */
export async function runStartView(command: Command): Promise<void> {
  const diagnostic = await defaultDiagnostics();
  const { result } = await askParameters(command, PARAMETERS, { diagnostic });
  const view = asText(asRecord(result).uiView);
  if (!view) throw new ApiFailure(PARAMETERS, 'Error! Empty operation list.');
  if (view === 'DIAGNOSTIC_PROBLEM_PERSONAL_CERTIFICATES') return;
  // `hasOwn` keeps out inherited names: a plain lookup of `constructor` would find a function and
  // pass the next check.
  const section = Object.hasOwn(SECTIONS, view) ? SECTIONS[view] : undefined;
  if (!section) throw new ApiFailure(PARAMETERS, `Error! View${view} is not supported`);
  callMainApi('utilShowWindow');
  sendMessageToRendererChannel('openCertificates', section);
}
