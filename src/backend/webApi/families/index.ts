import { isLocal, type Command } from '../runningCommands';
import { runCertificateRequests } from './certificateRequests';
import { runCertificates } from './certificates';
import { runDiagnostics } from './diagnostics';
import { runSendMail } from './sendMail';
import { runSignAndEncrypt } from './signAndEncrypt/signAndEncrypt';
import { runStartView } from './startView';

/** What commands of one name do. */
export interface Family {
  /** The first step; it also answers for all that has no step of its own. */
  readonly parametersMethod: string;
  /** False when not everything could be done: the window stays, and says why. */
  run(command: Command): Promise<boolean | void>;
  /** The window stays as it is then, with what the command has shown in it. */
  leavesWindow?(command: Command): boolean;
}

/** By the command word in lower case. A word that is not here does nothing, and does it well. */
export const families: Readonly<Record<string, Family>> = {
  diagnostics: { parametersMethod: 'diagnostics.parameters', run: runDiagnostics },
  signandencrypt: { parametersMethod: 'signAndEncrypt.parameters', run: runSignAndEncrypt },
  certificates: { parametersMethod: 'certificates.parameters', run: runCertificates },
  certrequests: { parametersMethod: 'certrequests.parameters', run: runCertificateRequests },
  startview: { parametersMethod: 'startView.parameters', run: runStartView, leavesWindow: () => true },
  // Whoever writes a letter for himself goes on in the window.
  sendmail: { parametersMethod: 'sendMail.parameters', run: runSendMail, leavesWindow: isLocal },
};
