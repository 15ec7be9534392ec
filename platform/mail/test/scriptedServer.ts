import { createServer, type AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';
import { DEFAULT_MAIL_TIMEOUTS, type MailServer } from '../connection/MailServer';

/** What the server sends after a command; SILENCE sends nothing, END closes the connection. */
type Reply = string | 'SILENCE' | 'END';

/**
 * Replies by the first word of a command, such as "SELECT", or "UID FETCH" for IMAP. For POP3 and SMTP, a key may also be a whole
 * command. "GREETING" is sent first. Other commands get the `USUAL` replies.
 */
export type Script = Readonly<Record<string, Reply>>;

const USUAL: Readonly<Record<'imap' | 'pop3' | 'smtp', Script>> = {
  imap: {
    GREETING: '* OK ready',
    CAPABILITY: '* CAPABILITY IMAP4rev1 UIDPLUS',
    LIST: '* LIST () "/" INBOX',
    SELECT: '* 1 EXISTS\r\n* OK [UIDVALIDITY 1] ok\r\n* OK [UIDNEXT 2] ok',
  },
  pop3: {
    GREETING: '+OK ready',
    CAPA: '+OK\r\nTOP\r\nUIDL\r\n.',
    STAT: '+OK 1 20',
    LIST: '+OK\r\n1 20\r\n.',
    UIDL: '+OK\r\n1 a\r\n.',
    '': '+OK',
  },
  smtp: {
    GREETING: '220 ready',
    EHLO: '250-localhost\r\n250 AUTH PLAIN',
    AUTH: '235 ok',
    DATA: '354 go on',
    '': '250 ok',
  },
};

/**
 * For this test, makes sessions wait longer for silent servers than a test may take, so that the test fails if code waits for
 * one.
 */
export function neverGiveUp(): void {
  const { silenceMs } = DEFAULT_MAIL_TIMEOUTS;
  Object.assign(DEFAULT_MAIL_TIMEOUTS, { silenceMs: 3_600_000 });
  onTestFinished(() => void Object.assign(DEFAULT_MAIL_TIMEOUTS, { silenceMs }));
}

const closers = new Set<() => void>();

export function closeScripted(): void {
  closers.forEach((close) => close());
  closers.clear();
}

/** Starts a server that follows a script. Real servers cannot be made to reject commands, fall silent or break the connection. */
export async function serveScript(
  protocol: 'imap' | 'pop3' | 'smtp',
  script: Script = {},
): Promise<{ server: MailServer; heard: string[] }> {
  const heard: string[] = [];
  // Evaluated for each command, because a test may change its script.
  const replies = (): Script => ({ ...USUAL[protocol], ...script });
  const server = createServer((socket) => {
    closers.add(() => socket.destroy());
    socket.on('error', () => {});
    const say = (reply: Reply) => {
      if (reply === 'END') socket.destroy();
      else if (reply !== 'SILENCE') socket.write(`${reply}\r\n`);
    };
    say(replies().GREETING!);
    let rest = '';
    let isLetter = false;
    socket.on('data', (piece) => {
      const lines = (rest + piece.toString('latin1')).split('\r\n');
      rest = lines.pop()!;
      for (const line of lines) {
        heard.push(line);
        // The lines of a letter are no commands, but the script may contain one of them, to break the connection there.
        const wasLetter = isLetter;
        isLetter = protocol === 'smtp' && (isLetter ? line !== '.' : line === 'DATA');
        if (wasLetter && isLetter && !(line in script)) continue;
        say(protocol === 'imap' ? imapReply(line, replies()) : plainReply(line, replies()));
      }
    });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  closers.add(() => server.close());
  return {
    heard,
    server: {
      hostname: 'localhost',
      port: (server.address() as AddressInfo).port,
      username: 'anna',
      password: 'secret',
      connectionType: 'ConnectionTypeClear',
      checkCertificateEnabled: true,
      strictZode: false,
      trustedRoots: [],
    },
  };
}

const plainReply = (line: string, replies: Script): Reply =>
  replies[line] ?? replies[line.split(' ')[0]!.toUpperCase()] ?? replies['']!;

/** A reply that begins with NO or BAD ends the command. Other replies are followed by OK. */
function imapReply(line: string, replies: Script): Reply {
  const [tag, first = '', second = ''] = line.split(' ');
  const reply = replies[first === 'UID' ? `${first} ${second}` : first] ?? '';
  if (reply === 'SILENCE' || reply === 'END') return reply;
  if (/^(NO|BAD)\b/.test(reply)) return `${tag} ${reply}`;
  return [reply, `${tag} OK done`].filter(Boolean).join('\r\n');
}
