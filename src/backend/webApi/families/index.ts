import type { Command } from '../runningCommands';
import { runCertificateRequests } from './certificateRequests';
import { runCertificates } from './certificates';
import { runDiagnostics } from './diagnostics';
import { runSignAndEncrypt } from './signAndEncrypt/signAndEncrypt';
import { runStartView } from './startView';

/** What commands of one name do. */
export interface Family {
  /** The first step; it also answers for all that has no step of its own. */
  readonly parametersMethod: string;
  run(command: Command): Promise<void>;
  /** What it shows in the window stays there. */
  readonly leavesWindow?: boolean;
  /** Refused, before anybody is asked about it. */
  readonly isMissing?: boolean;
}

const missing = (parametersMethod: string): Family => ({
  parametersMethod,
  run: () => Promise.resolve(),
  isMissing: true,
});

/** By the command word in lower case. A word that is not here does nothing, and does it well. */
export const families: Readonly<Record<string, Family>> = {
  diagnostics: { parametersMethod: 'diagnostics.parameters', run: runDiagnostics },
  signandencrypt: { parametersMethod: 'signAndEncrypt.parameters', run: runSignAndEncrypt },
  certificates: { parametersMethod: 'certificates.parameters', run: runCertificates },
  certrequests: { parametersMethod: 'certrequests.parameters', run: runCertificateRequests },
  startview: { parametersMethod: 'startView.parameters', run: runStartView, leavesWindow: true },
  sendmail: missing('sendMail.parameters'),
};
