import type { ApiAnswer, ApiQuestion, ApiQuestionKind, APIParams } from '../../types/webApi';
import { isAsked, setupBackendListener } from '../channel/questions';
import { callMainApi, sendMessageToRendererChannel } from '../channel/workerMessages';
import { CANCELED } from './ApiFailure';
import { isLocal, noteServed, showWaitOf, type Command } from './runningCommands';
import { reportToUser } from './reportToUser';

/** Prefixes of the channels on which the window sends the user's answers. The full name ends with the `key` of the command. */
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

/** Questions that the user answers by working in a tab. */
const IN_TABS: readonly ApiQuestionKind[] = [
  'signAndEncrypt',
  'verify',
  'importCertificate',
  'exportCertificates',
  'showCertificate',
  'certificateRequest',
  'newLetter',
];

/** Shows the window with a question, and waits for the answer without a timeout. */
export function askUser<K extends ApiQuestionKind>(
  kind: K,
  command: Command,
  question: ApiQuestion<K>['question'],
): Promise<ApiAnswer<K>> {
  const { key, hostname, over } = command;
  over.throwIfAborted();
  const callbackChannel = CHANNELS[kind] + key;
  return new Promise((resolve, reject) => {
    const cancel = () => reject(new Error(CANCELED));
    const take = (answer: ApiAnswer<K>) => {
      if (IN_TABS.includes(kind)) noteServed(key);
      resolve(answer);
    };
    const forget = setupBackendListener(callbackChannel, take, cancel);
    over.addEventListener('abort', () => {
      forget();
      // Reject the promise, or else other commands that share this question (`shareInFlight`) would wait forever.
      cancel();
    });
    callMainApi('utilShowWindow');
    const parsedURL = { command: command.command, key, hostname, isLocal: isLocal(command) };
    sendMessageToRendererChannel('APIParams', { kind, parsedURL, callbackChannel, question } as APIParams);
  });
}

/**
 * For a link that is clicked again while its command runs: shows the open tab or dialog, or a notice of what the command is
 * doing.
 */
export function showRunningCommand(command: Command): void {
  callMainApi('utilShowWindow');
  if (Object.values(CHANNELS).some((channel) => isAsked(channel + command.key))) {
    sendMessageToRendererChannel('commandRepeated', command.key);
    return;
  }
  const showWait = showWaitOf(command);
  if (showWait && !command.over.aborted) showWait();
  else reportToUser(STILL_ANSWERING, { title: 'Ответ на этот заказ ещё готовится или передаётся' });
}

const STILL_ANSWERING = 'Если нужен новый заказ, откройте ссылку ещё раз немного позже';
