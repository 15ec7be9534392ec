import type { ApiAnswer, ApiQuestion, ApiQuestionKind, APIParams } from '../../types/webApi';
import { isAsked, setupBackendListener } from '../channel/questions';
import { callMainApi, sendMessageToRendererChannel } from '../channel/workerMessages';
import { CANCELED } from './ApiFailure';
import { giveWay, isAnswering, isLocal, noteServed, takeOver, type Command } from './runningCommands';
import { tellUser } from './tellUser';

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

/** The user does what was ordered in a tab. What he has read or typed there is never exchanged for something else. */
const IN_TABS: readonly ApiQuestionKind[] = [
  'signAndEncrypt',
  'verify',
  'importCertificate',
  'exportCertificates',
  'showCertificate',
  'certificateRequest',
  'newLetter',
];

/** Brings the window up with a question, and waits for the answer as long as it takes. */
export function askUser<K extends ApiQuestionKind>(
  kind: K,
  command: Command,
  question: ApiQuestion<K>['question'],
): Promise<ApiAnswer<K>> {
  const { key, hostname, over } = command;
  over.throwIfAborted();
  if (kind === 'diagnostics') takeOver(command);
  if (IN_TABS.includes(kind)) leaveToOpenTab(command);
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
      // Other commands may wait for the same answer.
      cancel();
    });
    callMainApi('utilShowWindow');
    const parsedURL = { command: command.command, key, hostname, isLocal: isLocal(command) };
    sendMessageToRendererChannel('APIParams', { kind, parsedURL, callbackChannel, question } as APIParams);
  });
}

const STILL_ANSWERING = 'Если нужен новый заказ, откройте ссылку ещё раз немного позже';

/** Throws when the user has a tab for the same order, or has done with it and its service is being told. */
export function leaveToOpenTab(command: Command): void {
  const hasTab = ({ key }: Command) => IN_TABS.some((kind) => isAsked(CHANNELS[kind] + key));
  const open = giveWay(command, (other) => hasTab(other) || isAnswering(other));
  if (!open) return;
  callMainApi('utilShowWindow');
  if (hasTab(open)) sendMessageToRendererChannel('commandRepeated', open.key);
  // Nothing else would come, though the service may have a new order behind the link.
  else tellUser(STILL_ANSWERING, { title: 'Ответ на этот заказ ещё передаётся' });
  command.over.throwIfAborted();
}
