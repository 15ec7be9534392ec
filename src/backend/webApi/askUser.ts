import type { ApiAnswer, ApiQuestion, ApiQuestionKind, APIParams } from '../../types/webApi';
import { isAsked, setupBackendListener } from '../channel/questions';
import { callMainApi, sendMessageToRendererChannel } from '../channel/workerMessages';
import { CANCELED } from './ApiFailure';
import { giveWay, isLocal, takeOver, type Command } from './runningCommands';

/** The names under which the answers come, each before the command's key. */
const CHANNELS: Readonly<Record<ApiQuestionKind, string>> = {
  localApproval: 'localApproval::',
  access: 'APIConsent::',
  diagnostics: 'APIDiagnostics::',
  signAndEncrypt: 'APIProcessFileResult::',
  verify: 'APIReverseOperation::',
  missingFiles: 'APIMissingFiles::',
  importCertificate: 'APICertImport::',
  exportCertificates: 'APICertExport::',
  showCertificate: 'APICertInformation::',
  certificateRequest: 'certRequests::',
  newLetter: 'sendMail::',
};

/** What the user types there stays when the link is pressed once more. */
const WRITTEN: readonly ApiQuestionKind[] = ['certificateRequest', 'newLetter'];

/** Where else he does what was ordered. */
const AT_WORK: readonly ApiQuestionKind[] = [
  'diagnostics',
  'signAndEncrypt',
  'verify',
  'importCertificate',
  'exportCertificates',
  'showCertificate',
];

/** Brings the window up with a question, and waits for the answer as long as it takes. */
export function askUser<K extends ApiQuestionKind>(
  kind: K,
  command: Command,
  question: ApiQuestion<K>['question'],
): Promise<ApiAnswer<K>> {
  const { key, hostname, over } = command;
  over.throwIfAborted();
  if (AT_WORK.includes(kind)) takeOver(command);
  if (WRITTEN.includes(kind)) leaveToOpenTab(kind, command);
  const callbackChannel = CHANNELS[kind] + key;
  return new Promise((resolve, reject) => {
    const cancel = () => reject(new Error(CANCELED));
    const forget = setupBackendListener(callbackChannel, resolve, cancel);
    over.addEventListener('abort', () => {
      forget();
      // Other commands may wait for the same answer.
      cancel();
    });
    callMainApi('utilShowWindow');
    const parsedURL = { command: command.command, key, hostname, isLocal: isLocal(command) };
    sendMessageToRendererChannel('APIParams', { kind, parsedURL, callbackChannel, question } as APIParams);
  });
}

/** Throws when the user has a tab for the same order. */
function leaveToOpenTab(kind: ApiQuestionKind, command: Command): void {
  const open = giveWay(command, ({ key }) => isAsked(CHANNELS[kind] + key));
  if (!open) return;
  callMainApi('utilShowWindow');
  sendMessageToRendererChannel('commandRepeated', open.key);
  command.over.throwIfAborted();
}
