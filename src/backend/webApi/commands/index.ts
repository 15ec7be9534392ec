import { isLocal, type Command } from '../runningCommands';
import { runCertificateRequests } from './certificateRequests';
import { runCertificates } from './certificates';
import { runDiagnostics } from './diagnostics';
import { runSendMail } from './sendMail';
import { runSignAndEncrypt } from './signAndEncrypt/signAndEncrypt';
import { runStartView } from './startView';

/** What commands of one name do. */
export interface CommandHandler {
  /** False when not everything could be done: the window stays, and says why. */
  run(command: Command): Promise<boolean | void>;
  /** The window stays as it is then, with what the command has shown in it. */
  leavesWindow?(command: Command): boolean;
}

/** By the command word in lower case. A word that is not here does nothing, and does it well. */
export const commandHandlers: Readonly<Record<string, CommandHandler>> = {
  diagnostics: { run: runDiagnostics },
  signandencrypt: { run: runSignAndEncrypt },
  certificates: { run: runCertificates },
  certrequests: { run: runCertificateRequests },
  startview: { run: runStartView, leavesWindow: () => true },
  // Whoever writes a letter for himself goes on in the window.
  sendmail: { run: runSendMail, leavesWindow: isLocal },
};
