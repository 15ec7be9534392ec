import type { Writable } from 'node:stream';
import type { ImapFlow, ImapFlowOptions, ImapTransport } from 'imapflow';
import { brokenConnection, isBusyText, MailError, noTls, refusedLogin } from '../connection/MailError';
import { tlsOptions, type MailTimeouts, type MailServer } from '../connection/MailServer';
import { openZodeStream } from '../connection/openZodeStream';

export interface ImapWord {
  readonly value?: string;
}

/** A server's answer as the library has parsed it. */
export interface ImapAnswer {
  readonly attributes?: readonly (ImapWord & { readonly section?: readonly ImapWord[] })[];
}

/** Commands that the library has no method for, or whose refusal its methods keep to themselves. */
interface RawCommands {
  exec(
    command: string,
    attributes?: readonly unknown[],
    options?: {
      readonly untagged?: Readonly<Record<string, (answer: ImapAnswer) => Promise<void>>>;
      /** The server waits for what was announced. */
      readonly onPlusTag?: () => Promise<void>;
    },
  ): Promise<{ readonly response: ImapAnswer; next(): void }>;
  readonly writeSocket: Writable;
}

export type ImapClient = ImapFlow & RawCommands;

/** Opens a connection and logs in. */
export async function connectImap(server: MailServer, patience: MailTimeouts): Promise<ImapClient> {
  const { connectionType, strictZode, hostname, port, username, password } = server;
  const options: ImapFlowOptions = {
    host: hostname,
    port,
    auth: { user: username, pass: password },
    secure: strictZode || connectionType === 'ConnectionTypeTLS',
    doSTARTTLS: strictZode ? undefined : connectionType === 'ConnectionTypeStartTLS',
    tls: tlsOptions(server),
    transport: strictZode ? await zodeTransport(server, patience) : undefined,
    qresync: true,
    logger: false,
    disableAutoIdle: true,
    disableCompression: true,
    connectionTimeout: patience.connectMs,
    greetingTimeout: patience.greetingMs,
    socketTimeout: patience.silenceMs,
  };
  // The library is large: it is loaded for the first mail account.
  const { ImapFlow } = await import('imapflow');
  const client = new ImapFlow(options);
  let broken: unknown;
  // Without a listener the end of a connection would be the end of the process.
  client.on('error', (error) => (broken ??= error));
  try {
    await client.connect();
  } catch (error) {
    client.close();
    // With these words the server has hung up.
    const { reason = '' } = error as ImapFailure;
    if (isBusyText(reason)) throw new MailError('busy', `${hostname}: ${reason}`, { cause: error });
    const isOffered = !client.capabilities.has('LOGINDISABLED');
    throw refusedLogin(imapFailure(broken ?? error, hostname), server, isOffered);
  }
  // Paths are given as the server lists them: not all of them stand below the prefix of the user's own folders.
  if (client.namespace) client.namespace = { ...client.namespace, prefix: '' };
  return client as ImapClient;
}

async function zodeTransport(server: MailServer, { connectMs }: MailTimeouts): Promise<ImapTransport> {
  const stream = await openZodeStream(server, 'imap', connectMs);
  return {
    connect(_, onConnect) {
      setImmediate(onConnect);
      return stream;
    },
  };
}

/** What the library knows of a failure. */
interface ImapFailure extends Partial<NodeJS.ErrnoException> {
  readonly responseStatus?: string;
  readonly responseText?: string;
  readonly reason?: string;
  readonly serverResponseCode?: string;
  readonly response?: ImapAnswer;
  readonly authenticationFailed?: boolean;
  readonly tlsFailed?: boolean;
}

/** RFC 5530: the server cannot check the login now, so nothing is wrong with it. */
const NO_LOGIN_NOW = ['UNAVAILABLE', 'LIMIT', 'INUSE', 'SERVERBUG'];
/** The same of other commands, of which a limit may be one for good. */
const NOT_NOW = ['UNAVAILABLE', 'INUSE', 'THROTTLED', 'OVERLOADED'];

const THROTTLED = 'ETHROTTLE';

const IMAP_IS_OFF =
  /imap\b.{0,40}(disabled|not enabled|switched off|turned off|отключ|выключ)|not enabled for imap/i;
/** Some services say both at once: nobody knows, and the password is the likelier reason. */
const MAY_BE_PASSWORD = /credentials|password|парол/i;

export function imapFailure(error: unknown, host: string): MailError {
  if (error instanceof MailError) return error;
  const { responseStatus, responseText, serverResponseCode, ...failure } = error as ImapFailure;
  const told = (text: string) => `${host}: ${responseText ?? text}`;
  const cause = { cause: error };
  const isLogin = failure.authenticationFailed;
  const code = codeOf(error as ImapFailure) ?? '';
  const isBusy = (isLogin ? NO_LOGIN_NOW : NOT_NOW).includes(code) || isBusyText(responseText ?? '');
  if (isBusy || failure.code === THROTTLED)
    return new MailError('busy', told((error as Error).message), cause);
  if (isLogin) {
    const isOff = IMAP_IS_OFF.test(responseText ?? '') && !MAY_BE_PASSWORD.test(responseText ?? '');
    return new MailError(isOff ? 'imapOff' : 'login', told('сервер не принимает имя или пароль'), cause);
  }
  if (failure.tlsFailed && !failure.code) return noTls(host, error);
  if (responseStatus === 'NO' || responseStatus === 'BAD' || serverResponseCode) {
    return new MailError('refused', told((error as Error).message), cause);
  }
  return brokenConnection(error, host);
}

/** Of some commands the library gives the answer as it came. */
const codeOf = ({ serverResponseCode, response }: ImapFailure): string | undefined =>
  (serverResponseCode ?? response?.attributes?.[0]?.section?.[0]?.value)?.toUpperCase();

/** The server wants to be left alone for a while: the next command would fail the same way, after a long wait. */
export const isThrottled = ({ cause }: MailError): boolean => (cause as ImapFailure)?.code === THROTTLED;

/** RFC 3501, 7.1: no letter goes to a folder that is not there, unless somebody makes it first. */
export const isFolderMissing = ({ cause }: MailError): boolean =>
  codeOf((cause ?? {}) as ImapFailure) === 'TRYCREATE';

/** RFC 5530: the owner has to make room before the server takes more. */
export const isMailboxFull = ({ cause }: MailError): boolean =>
  codeOf((cause ?? {}) as ImapFailure) === 'OVERQUOTA';
