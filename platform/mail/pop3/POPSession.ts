import { randomUUID } from 'node:crypto';
import type { Socket } from 'node:net';
import { join } from 'node:path';
import {
  brokenConnection,
  isBusyText,
  MailError,
  noTlsError,
  refusedLogin,
  type MailFailure,
} from '../connection/MailError';
import { DEFAULT_MAIL_TIMEOUTS, type MailTimeouts, type MailServer } from '../connection/MailServer';
import { openZodeStream, type MailStream } from '../connection/openZodeStream';
import { writeNewFile } from '../connection/writeNewFile';
import { MAX_IN_MEMORY, type LetterSource } from '../mime/LetterSource';
import { openSocket, openTlsSocket } from './openSocket';
import { PopReader } from './PopReader';

export interface PopMessage {
  /** The number of the letter, valid only in this session. */
  readonly index: number;
  /** The permanent id of the letter, unique within this mailbox. */
  readonly UID: string;
  readonly size: number;
}

/** RFC 2449 and RFC 3206: the mailbox cannot be opened now. User name and password may be right. */
const NOT_NOW = /\[(IN-USE|LOGIN-DELAY|SYS)/i;
/**
 * Error texts of older servers if another program has the mailbox open. This must not match accounts that are locked after wrong
 * passwords.
 */
const IN_USE =
  /(unable|cannot|can't|could not|failed) .{0,20}\block\b|(mailbox|maildrop)( is)?( already| currently)? (locked|in use|busy|open)|already in use|another .{0,20}session/i;

/**
 * One connection to a POP3 server. If a command fails, it rejects with a `MailError`. After a mere rejection by the server, the
 * session can continue.
 */
export class POPSession {
  private stream: MailStream | undefined;
  private reader: PopReader | undefined;
  private last: Promise<unknown> = Promise.resolve();
  private hasDeleted = false;
  private removal: Promise<boolean> | undefined;

  constructor(
    readonly server: MailServer,
    private readonly patience: MailTimeouts = DEFAULT_MAIL_TIMEOUTS,
  ) {}

  get isDisconnected(): boolean {
    return !this.stream || this.stream.destroyed;
  }

  connect(): Promise<void> {
    return this.inTurn(async () => {
      const { server, patience } = this;
      const needsTls = !server.strictZode && server.connectionType === 'ConnectionTypeStartTLS';
      this.listenTo(
        server.strictZode
          ? await openZodeStream(server, 'pop3', patience.connectMs)
          : await openSocket(server, patience),
      );
      this.stream!.setTimeout(patience.greetingMs);
      await this.answer('connection');
      if (needsTls) await this.startTls();
      this.stream!.setTimeout(patience.silenceMs);
    });
  }

  private async startTls(): Promise<void> {
    await this.command('STLS').catch((error: unknown) => {
      throw error instanceof MailError ? noTlsError(this.server.hostname, error) : error;
    });
    await this.reader!.release();
    this.listenTo(await openTlsSocket(this.server, this.patience, this.stream as Socket));
  }

  login(): Promise<void> {
    return this.inTurn(async () => {
      await this.command(`USER ${this.server.username}`, 'login');
      await this.command(`PASS ${this.server.password}`, 'login');
    });
  }

  noop(): Promise<void> {
    return this.inTurn(async () => void (await this.command('NOOP')));
  }

  /**
   * Whether the server deletes fetched letters when the session ends properly (EXPIRE 0, RFC 2449). False if it does not know the
   * command; rejects if it is too busy to answer.
   */
  removesFetched(): Promise<boolean> {
    this.removal ??= this.inTurn(async () => {
      const capabilities = await this.list('CAPA').catch((error: unknown) => {
        if (error instanceof MailError && !NOT_NOW.test(error.message) && !isBusyText(error.message))
          return [];
        throw error;
      });
      return capabilities.some(([name = '', days]) => /^expire$/i.test(name) && days === '0');
    });
    return this.removal;
  }

  /** Returns all letters, the oldest first. Rejects if the list is incomplete. */
  fetchMessages(): Promise<PopMessage[]> {
    return this.inTurn(async () => {
      const [, count] = (await this.command('STAT')).split(' ');
      const sizes = new Map((await this.list('LIST')).map(([index, size]) => [index, Number(size)]));
      const messages = (await this.list('UIDL')).map(([index = '', UID = '']) => ({
        index: Number(index),
        UID,
        size: sizes.get(index) ?? 0,
      }));
      if (messages.length === Number(count)) return messages;
      throw new MailError('refused', `${this.server.hostname}: список писем неполон`);
    });
  }

  /** Returns a large letter as a file in `folder`, which the caller deletes. */
  fetchMessage({ index, size }: Pick<PopMessage, 'index' | 'size'>, folder: string): Promise<LetterSource> {
    return this.inTurn(async () => {
      await this.command(`RETR ${index}`);
      if (size <= MAX_IN_MEMORY) return { content: await this.wholeText() };
      const file = join(folder, randomUUID());
      await writeNewFile(file, this.reader!.text());
      return { file };
    });
  }

  /**
   * Returns the header and the first `lines` lines of the text. The letter does not count as fetched, so the server does not
   * delete it (see `removesFetched`).
   */
  fetchHeader(index: number, lines = 0): Promise<Buffer> {
    return this.inTurn(async () => {
      await this.command(`TOP ${index} ${lines}`);
      return this.wholeText();
    });
  }

  /** The letter is deleted only when the session ends with `disconnect`. */
  deleteMessage(index: number): Promise<void> {
    return this.inTurn(async () => {
      await this.command(`DELE ${index}`);
      this.hasDeleted = true;
    });
  }

  /** Ends the session. Rejects only if letters were to be deleted and the server has not confirmed it. */
  disconnect(): Promise<void> {
    return this.inTurn(async () => {
      if (!this.stream) return;
      try {
        await this.command('QUIT');
      } catch (error) {
        if (this.hasDeleted) throw error;
      } finally {
        this.stream.destroy();
      }
    });
  }

  /** Closes the connection without QUIT, so that the server deletes no letters. */
  abandon(): void {
    this.stream?.destroy();
  }

  private listenTo(stream: MailStream): void {
    this.stream = stream;
    this.reader = new PopReader(stream);
  }

  private async command(line: string, refusal: MailFailure = 'refused'): Promise<string> {
    if (/[\r\n]/.test(line)) throw new MailError(refusal, `${this.server.hostname}: недопустимые символы`);
    this.stream!.write(`${line}\r\n`);
    return this.answer(refusal);
  }

  private async answer(refusal: MailFailure): Promise<string> {
    const line = await this.reader!.line();
    if (/^\+OK/i.test(line)) return line;
    const isBusy = NOT_NOW.test(line) || IN_USE.test(line) || isBusyText(line);
    const failure = refusal === 'login' && isBusy ? 'busy' : refusal;
    const text = `${this.server.hostname}: ${line.replace(/^-ERR */i, '') || 'отказ'}`;
    throw refusedLogin(new MailError(failure, text), this.server);
  }

  private async wholeText(): Promise<Buffer> {
    const pieces: Buffer[] = [];
    for await (const piece of this.reader!.text()) pieces.push(piece);
    return Buffer.concat(pieces);
  }

  private async list(command: string): Promise<string[][]> {
    await this.command(command);
    const lines = (await this.wholeText()).toString('latin1').split('\r\n');
    return lines.filter(Boolean).map((line) => line.split(/ +/));
  }

  private inTurn<T>(work: () => Promise<T>): Promise<T> {
    const turn = this.last.then(async () => {
      try {
        return await work();
      } catch (error) {
        if (!(error instanceof MailError)) this.stream?.destroy();
        throw brokenConnection(error, this.server.hostname);
      }
    });
    this.last = turn.catch(() => {});
    return turn;
  }
}
