import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { Socket } from 'node:net';
import { Readable } from 'node:stream';
import type SMTPConnection from 'nodemailer/lib/smtp-connection';
import { MailError, refusedLogin } from '../connection/MailError';
import {
  DEFAULT_MAIL_TIMEOUTS,
  tlsOptions,
  type MailTimeouts,
  type MailServer,
} from '../connection/MailServer';
import { openZodeStream } from '../connection/openZodeStream';
import type { LetterSource } from '../mime/LetterSource';
import { smtpFailure, type SmtpFailure } from './smtpFailure';

/** Private properties of the library's connection. */
interface Inner {
  readonly _supportedAuth: readonly string[];
  /** Undefined if the server only knows HELO, not EHLO. */
  readonly _ehloLines?: readonly string[];
  /** Empty until the first recipient is sent to the server. */
  readonly _envelope: {
    readonly accepted?: readonly string[];
    readonly rejectedErrors?: readonly SmtpFailure[];
  };
  readonly _socket: { setTimeout(ms: number): void };
}

const inner = (connection: SMTPConnection): Inner => connection as unknown as Inner;

/** Sends letters, each over its own connection. Rejects with a `MailError`. */
export class SMTPAsyncSession {
  /**
   * Called before the end of a letter is sent, because the server may accept it from then on. If this throws, the letter is not
   * sent.
   */
  beforeEnd: () => void = () => {};

  constructor(
    readonly server: MailServer,
    private readonly patience: MailTimeouts = DEFAULT_MAIL_TIMEOUTS,
  ) {}

  /**
   * Sends the letter unchanged, to all recipients or, if the server refuses one, to none. Resolves once the server has accepted
   * the letter.
   */
  async sendMessageOperation(
    from: string,
    recipients: readonly string[],
    letter: LetterSource,
    wantsDeliveryReport: boolean,
  ): Promise<void> {
    const size = 'file' in letter ? await sizeOf(letter.file) : letter.content.length;
    const envelope = {
      from,
      to: [...recipients],
      size,
      dsn: wantsDeliveryReport ? { ret: 'HDRS', notify: ['SUCCESS', 'FAILURE', 'DELAY'] } : undefined,
    };
    const connection = await this.connect();
    let isWhole = false;
    const onEnd = () => {
      this.beforeEnd();
      isWhole = true;
      inner(connection)._socket.setTimeout(this.patience.acceptanceMs);
    };
    await this.runStep(connection, (done) =>
      connection.send(envelope, Readable.from(bodyFor(connection, letter, onEnd)), done),
    ).catch((error: MailError) => {
      if (error.failure !== 'connection') throw error;
      const { accepted = [], rejectedErrors = [] } = inner(connection)._envelope;
      // Some servers close the connection right after they have refused a recipient. The refusal is then the real error.
      if (rejectedErrors.length > 0) throw smtpFailure({ rejectedErrors }, this.server.hostname);
      if (isWhole) {
        const text = `${error.message}. Письмо передано, но сервер не подтвердил, что принял его: оно могло уйти`;
        throw new MailError('uncertain', text, { cause: error });
      }
      const isSilent = (error.cause as SmtpFailure | undefined)?.code === 'ETIMEDOUT';
      if (isSilent || accepted.length < recipients.length) throw error;
      throw new MailError('brokenOff', error.message, { cause: error });
    });
    connection.quit();
  }

  private async connect(): Promise<SMTPConnection> {
    const { server, patience } = this;
    const { hostname: host, port, connectionType, strictZode, username, password } = server;
    const stream = strictZode ? await openZodeStream(server, 'smtp', patience.connectMs) : undefined;
    const { default: Connection } = await import('nodemailer/lib/smtp-connection');
    const connection = new Connection({
      host,
      port,
      connection: stream as unknown as Socket | undefined,
      secured: strictZode,
      secure: strictZode || connectionType === 'ConnectionTypeTLS',
      requireTLS: !strictZode && connectionType === 'ConnectionTypeStartTLS',
      ignoreTLS: connectionType === 'ConnectionTypeClear',
      tls: tlsOptions(server),
      dnsTimeout: patience.connectMs,
      connectionTimeout: patience.connectMs,
      greetingTimeout: patience.greetingMs,
      socketTimeout: patience.silenceMs,
    });
    // The connection may emit an error when no step waits for one. Without a listener, that would end the process.
    connection.on('error', () => {});
    await this.runStep(connection, (done) => connection.connect(done));
    const { _supportedAuth: offered, _ehloLines: extensions = [] } = inner(connection);
    // Servers without a login recognise users by their network, and refuse letters from others.
    if (!connection.allowsAuth && !extensions.includes('STARTTLS')) return connection;
    const method = offered.includes('LOGIN') ? 'LOGIN' : undefined;
    await this.runStep(connection, (done) =>
      connection.login({ user: username, pass: password, method }, done),
    ).catch((error: MailError) => {
      throw refusedLogin(error, server, offered.length > 0 || !extensions.includes('STARTTLS'));
    });
    return connection;
  }

  /** Runs one step of the session. Closes the connection if it fails. */
  private runStep(
    connection: SMTPConnection,
    step: (done: (error?: Error | null) => void) => void,
  ): Promise<void> {
    return new Promise((resolve, reject) => {
      const fail = (error: Error) => {
        connection.off('error', fail);
        connection.close();
        reject(smtpFailure(error, this.server.hostname));
      };
      connection.once('error', fail);
      step((error) => {
        if (error) return fail(error);
        connection.off('error', fail);
        return resolve();
      });
    });
  }
}

const sizeOf = async (file: string): Promise<number> => {
  try {
    return (await stat(file)).size;
  } catch (error) {
    throw new MailError('unreadable', `Письмо не прочитано: ${(error as Error).message}`, { cause: error });
  }
};

/**
 * Yields the letter once the server has answered for every recipient. If one is refused, throws, so that no one gets the letter:
 * the library would send it to the others.
 */
async function* bodyFor(
  connection: SMTPConnection,
  letter: LetterSource,
  onEnd: () => void,
): AsyncGenerator<Uint8Array> {
  const { rejectedErrors = [] } = inner(connection)._envelope;
  if (rejectedErrors.length > 0) throw Object.assign(new Error('Refused recipients'), { rejectedErrors });
  if ('file' in letter) yield* createReadStream(letter.file) as AsyncIterable<Buffer>;
  else yield letter.content;
  onEnd();
}
