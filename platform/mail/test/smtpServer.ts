/*
 * Wraps the smtp-server library for tests and records the letters that clients send. The library
 * handles the protocol and calls the handlers for login, recipients and content, which decide
 * through `done`. Callers read `letters`, get the settings of a session from `server` and end with
 * `stop`.
 */
import { readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { SMTPServer } from 'smtp-server';
import type { Holder } from '../../crypto/test/openssl';
import type { MailServer } from '../connection/MailServer';

export interface SentLetter {
  readonly from: string;
  readonly to: readonly string[];
  readonly source: Buffer;
}

interface SmtpOptions {
  /** The only recipient that the server refuses. */
  readonly refused?: string;
  /**
   * Without it, the server does not offer STARTTLS.
   */
  readonly tls?: Holder;
  /** Uses TLS from the start instead of STARTTLS. */
  readonly isDirect?: boolean;
  /** Called for each letter. The server accepts it after the promise resolves. */
  readonly deliver?: (letter: SentLetter) => Promise<unknown>;
}

/** Starts an SMTP server on loopback that accepts all letters. Any user name is valid with the right password. */
export async function startSmtp({ refused, tls, isDirect = false, deliver }: SmtpOptions = {}) {
  const letters: SentLetter[] = [];
  const smtp = new SMTPServer({
    disableReverseLookup: true,
    secure: isDirect,
    disabledCommands: tls ? [] : ['STARTTLS'],
    allowInsecureAuth: true,
    logger: false,
    ...(tls && { cert: readFileSync(tls.certificateFile), key: readFileSync(tls.keyFile) }),
    onAuth: ({ username, password }, _, done) =>
      password === 'secret' ? done(null, { user: username }) : done(new Error('wrong password')),
    // If `refused` is not set, no address equals it, and all recipients pass.
    onRcptTo: ({ address }, _, done) => done(address === refused ? new Error('no such user') : null),
    onData(stream, { envelope }, done) {
      const pieces: Buffer[] = [];
      stream.on('data', (piece: Buffer) => pieces.push(piece));
      // The letter is recorded before `deliver` runs, so `letters` also contains one that is then
      // rejected. The client gets its reply only when `done` is called.
      stream.on('end', () => {
        const from = envelope.mailFrom ? envelope.mailFrom.address : '';
        const letter = {
          from,
          to: envelope.rcptTo.map(({ address }) => address),
          source: Buffer.concat(pieces),
        };
        letters.push(letter);
        // Without `deliver`, this resolves at once. If its promise rejects, the error goes to the
        // client as the reply to the letter.
        Promise.resolve(deliver?.(letter)).then(
          () => done(),
          (error: Error) => done(error),
        );
      });
    },
  });
  // An error event without a listener would end the test process.
  smtp.on('error', () => {});
  await new Promise<void>((resolve) => smtp.listen(0, '127.0.0.1', resolve));
  const { port } = smtp.server.address() as AddressInfo;
  return {
    letters,
    // The changes come last and override the defaults, for example the connection type for a
    // server with TLS.
    server: (username: string, changes: Partial<MailServer> = {}): MailServer => ({
      hostname: 'localhost',
      port,
      username,
      password: 'secret',
      connectionType: 'ConnectionTypeClear',
      checkCertificateEnabled: true,
      strictZode: false,
      trustedRoots: [],
      ...changes,
    }),
    stop: () => new Promise<void>((resolve) => smtp.close(() => resolve())),
  };
}
