import type { Writable } from 'node:stream';
import { ImapFlow, type ImapFlowOptions, type ImapTransport } from 'imapflow';
import { brokenConnection, MailError } from '../connection/MailError';
import { tlsOptions, type MailPatience, type MailServer } from '../connection/MailServer';
import { openZodeStream } from '../connection/openZodeStream';

/** A server's answer as the library has parsed it. */
export interface ImapAnswer {
  readonly attributes?: readonly { readonly section?: readonly { readonly value?: string }[] }[];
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
export async function connectImap(server: MailServer, patience: MailPatience): Promise<ImapClient> {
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
  const client = new ImapFlow(options);
  let broken: unknown;
  // Without a listener the end of a connection would be the end of the process.
  client.on('error', (error) => (broken ??= error));
  try {
    await client.connect();
  } catch (error) {
    client.close();
    throw imapFailure(broken ?? error, hostname);
  }
  // Paths are given as the server lists them: not all of them stand below the prefix of the user's own folders.
  if (client.namespace) client.namespace = { ...client.namespace, prefix: '' };
  return client as ImapClient;
}

async function zodeTransport(server: MailServer, { connectMs }: MailPatience): Promise<ImapTransport> {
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
  readonly serverResponseCode?: string;
  readonly response?: ImapAnswer;
  readonly authenticationFailed?: boolean;
  readonly tlsFailed?: boolean;
}

/** RFC 5530: the server cannot check the login now, so nothing is wrong with it. */
const NOT_NOW = ['UNAVAILABLE', 'LIMIT', 'INUSE', 'SERVERBUG'];

const IMAP_IS_OFF =
  /imap\b.{0,40}(disabled|not enabled|switched off|turned off|отключ|выключ)|not enabled for imap/i;

export function imapFailure(error: unknown, host: string): MailError {
  if (error instanceof MailError) return error;
  const { responseStatus, responseText, serverResponseCode, ...failure } = error as ImapFailure;
  const told = (text: string) => `${host}: ${responseText ?? text}`;
  const cause = { cause: error };
  if (failure.authenticationFailed && !NOT_NOW.includes(serverResponseCode ?? '')) {
    const isOff = IMAP_IS_OFF.test(responseText ?? '');
    return new MailError(isOff ? 'imapOff' : 'login', told('сервер не принимает имя или пароль'), cause);
  }
  if (failure.tlsFailed && !failure.code) {
    return new MailError('noTls', `${host}: сервер не предлагает защищённое соединение`, cause);
  }
  if (responseStatus === 'NO' || responseStatus === 'BAD' || serverResponseCode) {
    return new MailError('refused', told((error as Error).message), cause);
  }
  return brokenConnection(error, host);
}

/** RFC 5530: the owner has to make room before the server takes more. Of some commands the library gives the answer as it came. */
export function isMailboxFull({ cause }: MailError): boolean {
  const { serverResponseCode, response } = (cause ?? {}) as ImapFailure;
  const code = serverResponseCode ?? response?.attributes?.[0]?.section?.[0]?.value;
  return code?.toUpperCase() === 'OVERQUOTA';
}
