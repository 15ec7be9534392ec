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
  /** The one recipient that it does not take letters for. */
  readonly refused?: string;
  readonly tls?: Holder;
  /** TLS from the beginning, and not when it is asked for. */
  readonly isDirect?: boolean;
  /** What becomes of a letter besides being kept in `letters`; the sender waits for it. */
  readonly deliver?: (letter: SentLetter) => Promise<unknown>;
}

/** A server that takes letters from whoever knows the password, on loopback. */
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
    onRcptTo: ({ address }, _, done) => done(address === refused ? new Error('no such user') : null),
    onData(stream, { envelope }, done) {
      const pieces: Buffer[] = [];
      stream.on('data', (piece: Buffer) => pieces.push(piece));
      stream.on('end', () => {
        const from = envelope.mailFrom ? envelope.mailFrom.address : '';
        const letter = {
          from,
          to: envelope.rcptTo.map(({ address }) => address),
          source: Buffer.concat(pieces),
        };
        letters.push(letter);
        Promise.resolve(deliver?.(letter)).then(
          () => done(),
          (error: Error) => done(error),
        );
      });
    },
  });
  smtp.on('error', () => {});
  await new Promise<void>((resolve) => smtp.listen(0, '127.0.0.1', resolve));
  const { port } = smtp.server.address() as AddressInfo;
  return {
    letters,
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
