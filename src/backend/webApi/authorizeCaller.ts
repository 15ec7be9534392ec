import type { TrustedServiceRecord } from '../../types/trustedService';
import { x509toObject } from '../crypto/pkiItems';
import { callMainApi } from '../channel/workerMessages';
import { asErrorMsg, messageOf } from '../failure';
import { report } from '../report';
import { serializeByKey } from '../concurrency';
import { dataBase } from '../singletons';
import { DENIED } from './ApiFailure';
import { askUser } from './askUser';
import { shareInFlight, isLocal, noteAccepted, type Command } from './runningCommands';
import { readServerIdentity, type ServerIdentity } from './serverIdentity';
import { COMMAND_TASK, reportToUser } from './reportToUser';

const CHECK = { ...COMMAND_TASK, operation: 'Проверка доверенности' };

/** Asks the user about one unknown service at a time. */
const askInTurn = serializeByKey(
  () => 'access',
  (ask: () => Promise<boolean>) => ask(),
);

/**
 * Rejects unless the user allows the caller or has done so before. `onIdentified` is called as soon as the certificate of the
 * service is known. It gets the command with this certificate as `pinned`.
 */
export async function authorizeCaller(
  command: Command,
  areLocalCallsAllowed: boolean,
  onIdentified: (command: Command) => void,
): Promise<void> {
  if (isLocal(command)) {
    if (!areLocalCallsAllowed && !(await requestLocalOperationPermission(command))) throw new Error(DENIED);
    return;
  }
  const server = await identify(command);
  const identified = { ...command, pinned: server.pinned };
  onIdentified(identified);
  if (isKnown(command.hostname, server)) {
    save({ name: command.hostname, chain: server.chain });
    return;
  }
  const about = `${command.hostname} ${server.pinned}`;
  const isAllowed = await shareInFlight(about, () =>
    askInTurn(() => openAPIConsentDialog(identified, server)),
  );
  if (!isAllowed) throw new Error(DENIED);
}

async function requestLocalOperationPermission(command: Command): Promise<boolean> {
  const { approve, areAllLocalAPICallsAllowed } = await askUser('localApproval', command, {});
  callMainApi('setAreAllLocalAPICallsAllowed', areAllLocalAPICallsAllowed);
  return approve;
}

async function identify(command: Command): Promise<ServerIdentity> {
  try {
    return await readServerIdentity(command);
  } catch (error) {
    const title = `Ошибка проверки сервера ${command.hostname}, отправившего запрос`;
    // Only log the error here. The command fails with it, and `runCommand` shows it to the user.
    throw report(asErrorMsg(messageOf(error), '', { title }), CHECK);
  }
}

/** Whether the user has allowed the service with this certificate. False if either certificate is missing or unusable. */
function isKnown(origin: string, { certificate }: ServerIdentity): boolean {
  const stored = dataBase.certificateByTrustedService(origin);
  if (!stored || !certificate) return false;
  try {
    return x509toObject(stored).equals(certificate);
  } catch (error) {
    console.error(`The stored certificate of ${origin} is damaged:`, error);
    return false;
  }
}

async function openAPIConsentDialog(command: Command, server: ServerIdentity): Promise<boolean> {
  const { cert, chain } = server;
  const stored = (await dataBase.getTrustedService()).find(({ name }) => name === command.hostname);
  const before = stored && { signCertificate: stored.signCertificate, archivedCopy: stored.archivedCopy };
  const answer = await askUser('access', command, { cert, chain, before });
  if (!answer.action) return false;
  noteAccepted(command);
  const { signCertificate = null, archivedCopy, ...modes } = answer.params;
  save({
    name: command.hostname,
    certificateX509: cert ? server.pinned : '',
    chain,
    signCertificate,
    archivedCopy: Boolean(archivedCopy),
    diagnosticBackgroundMode: Boolean(modes.diagnosticBackgroundMode),
    verifySignBackgroundMode: Boolean(modes.verifySignBackgroundMode),
  });
  return true;
}

/**
 * Stores the user's permission. Does not throw, because the user has agreed and the command can go on. At worst, the next command
 * asks again.
 */
function save(service: TrustedServiceRecord): void {
  try {
    dataBase.saveTrustedService(service);
  } catch (error) {
    tell(error);
  }
}

const tell = (error: unknown) => reportToUser(error, CHECK);
