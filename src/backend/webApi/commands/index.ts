import { isLocal, type Command } from '../runningCommands';
import { runCertificateRequests } from './certificateRequests';
import { runCertificates } from './certificates';
import { runDiagnostics } from './diagnostics';
import { runSendMail } from './sendMail';
import { runSignAndEncrypt } from './signAndEncrypt/signAndEncrypt';
import { runStartView } from './startView';

export interface CommandHandler {
  /** Resolves to false if something could not be done. The window then stays open and says why. */
  run(command: Command): Promise<boolean | void>;
  /** Whether the window stays open after the command, with what the command has shown. */
  leavesWindow?(command: Command): boolean;
}

/** Handlers by command name in lower case. Unknown commands do nothing and count as successful. */
export const commandHandlers: Readonly<Record<string, CommandHandler>> = {
  diagnostics: { run: runDiagnostics },
  signandencrypt: { run: runSignAndEncrypt },
  certificates: { run: runCertificates },
  certrequests: { run: runCertificateRequests },
  startview: { run: runStartView, leavesWindow: () => true },
  // After a local call, the user keeps working in the window.
  sendmail: { run: runSendMail, leavesWindow: isLocal },
};
