import type { Writable } from 'node:stream';
import type { ImapFlow, ImapFlowOptions, ImapTransport } from 'imapflow';
import { brokenConnection, isBusyText, MailError, noTlsError, refusedLogin } from '../connection/MailError';
import { tlsOptions, type MailTimeouts, type MailServer } from '../connection/MailServer';
import { openZodeStream } from '../connection/openZodeStream';

export interface ImapWord {
  readonly value?: string;
}

/** A response of the server, as parsed by the library. */
export interface ImapAnswer {
  readonly attributes?: readonly (ImapWord & { readonly section?: readonly ImapWord[] })[];
}

/** For commands that the library has no method for, or whose methods hide a rejection by the server. */
interface RawCommands {
  exec(
    command: string,
    attributes?: readonly unknown[],
    options?: {
      readonly untagged?: Readonly<Record<string, (answer: ImapAnswer) => Promise<void>>>;
      /** Called when the server is ready to receive the data that the command has announced. */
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
  // Loaded only for the first mail account, because the library is large.
  const { ImapFlow } = await import('imapflow');
  const client = new ImapFlow(options);
  let broken: unknown;
  // Without a listener, an error of the connection would end the process.
  client.on('error', (error) => (broken ??= error));
  try {
    await client.connect();
  } catch (error) {
    client.close();
    // The text with which the server closed the connection.
    const { reason = '' } = error as ImapFailure;
    if (isBusyText(reason)) throw new MailError('busy', `${hostname}: ${reason}`, { cause: error });
    const isOffered = !client.capabilities.has('LOGINDISABLED');
    throw refusedLogin(imapFailure(broken ?? error, hostname), server, isOffered);
  }
  // The library would add this prefix to every path that lacks it. Paths of shared folders would then be wrong.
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

/** Properties of the library's errors. */
interface ImapFailure extends Partial<NodeJS.ErrnoException> {
  readonly responseStatus?: string;
  readonly responseText?: string;
  readonly reason?: string;
  readonly serverResponseCode?: string;
  readonly response?: ImapAnswer;
  readonly authenticationFailed?: boolean;
  readonly tlsFailed?: boolean;
}

/** Response codes of a login that the server cannot check now (RFC 5530). User name and password may be right. */
const NO_LOGIN_NOW = ['UNAVAILABLE', 'LIMIT', 'INUSE', 'SERVERBUG'];
/** Response codes of commands that may succeed later. LIMIT is missing, because it may be permanent. */
const NOT_NOW = ['UNAVAILABLE', 'INUSE', 'THROTTLED', 'OVERLOADED'];

const THROTTLED = 'ETHROTTLE';

const IMAP_IS_OFF =
  /imap\b.{0,40}(disabled|not enabled|switched off|turned off|отключ|выключ)|not enabled for imap/i;
/** Some services name a wrong password and disabled IMAP in the same text. The password is the more likely reason. */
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
  if (failure.tlsFailed && !failure.code) return noTlsError(host, error);
  if (responseStatus === 'NO' || responseStatus === 'BAD' || serverResponseCode) {
    return new MailError('refused', told((error as Error).message), cause);
  }
  return brokenConnection(error, host);
}

/** For some commands, the library returns the raw response instead of its code. */
const codeOf = ({ serverResponseCode, response }: ImapFailure): string | undefined =>
  (serverResponseCode ?? response?.attributes?.[0]?.section?.[0]?.value)?.toUpperCase();

/** Whether the server limits the rate of commands. The next command would fail the same way after a long wait. */
export const isThrottled = ({ cause }: MailError): boolean => (cause as ImapFailure)?.code === THROTTLED;

/** RFC 3501, 7.1: the target folder of a letter does not exist. */
export const isFolderMissing = ({ cause }: MailError): boolean =>
  codeOf((cause ?? {}) as ImapFailure) === 'TRYCREATE';

/** RFC 5530: the server accepts no more letters until the user deletes some. */
export const isMailboxFull = ({ cause }: MailError): boolean =>
  codeOf((cause ?? {}) as ImapFailure) === 'OVERQUOTA';
