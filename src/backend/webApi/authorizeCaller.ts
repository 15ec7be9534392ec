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
import { ORDERS, tellUser } from './tellUser';

const CHECK = { ...ORDERS, operation: 'Проверка доверенности' };

/** The user hears of one stranger at a time. */
const askInTurn = serializeByKey(
  () => 'access',
  (ask: () => Promise<boolean>) => ask(),
);

/**
 * Throws unless the user allows the caller, now or earlier. `onIdentified` gets the command of a service with the
 * certificate that it is held to from then on.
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
    // The command fails with it, and then the user is told.
    throw report(asErrorMsg(messageOf(error), '', { title }), CHECK);
  }
}

/** Without a certificate that is fit for a server there is nothing to know it by, nor where the stored one is damaged. */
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

/** The user has agreed, whatever becomes of this: at worst the next order will ask him again. */
function save(service: TrustedServiceRecord): void {
  try {
    dataBase.saveTrustedService(service);
  } catch (error) {
    tell(error);
  }
}

const tell = (error: unknown) => tellUser(error, CHECK);
