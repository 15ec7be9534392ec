import type { Duplex } from 'node:stream';
import { openZodeTunnel } from '../../net/zodeTunnel';
import { brokenConnection, MailError } from './MailError';
import type { MailServer } from './MailServer';

type Protocol = 'imap' | 'pop3' | 'smtp';

/** What each protocol begins with: openssl has heard the greeting itself when it was to ask for TLS. */
const GREETINGS: Readonly<Record<Protocol, string>> = {
  imap: '* OK ready\r\n',
  pop3: '+OK ready\r\n',
  smtp: '220 ready\r\n',
};

/** As much of a socket as mail sessions use. */
export type MailStream = Duplex & { setTimeout(ms: number): void };

/** A connection to the mail server with the national suites, which begins with a greeting like any other. */
export async function openZodeStream(
  server: MailServer,
  protocol: Protocol,
  connectMs: number,
): Promise<MailStream> {
  const { hostname: host, port, trustedRoots, checkCertificateEnabled, connectionType } = server;
  if (connectionType === 'ConnectionTypeClear') {
    throw new MailError('noTls', `Нет связи с ${host}: разрешены только соединения с алгоритмами ГОСТ`);
  }
  const isAskedFor = connectionType === 'ConnectionTypeStartTLS';
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), connectMs);
  try {
    const tunnel = await openZodeTunnel({
      host,
      port,
      trustedRoots,
      withoutCheck: !checkCertificateEnabled,
      startTls: isAskedFor ? protocol : undefined,
      signal: patience.signal,
    });
    if (isAskedFor) tunnel.unshift(Buffer.from(GREETINGS[protocol]));
    return watchSilence(tunnel);
  } catch (error) {
    throw brokenConnection(patience.signal.aborted ? { code: 'ETIMEDOUT' } : error, host);
  } finally {
    clearTimeout(timer);
  }
}

/** Gives the stream a socket's `setTimeout`: it tells `timeout` when for so long nothing was heard or taken. */
function watchSilence(stream: Duplex): MailStream {
  let timer: NodeJS.Timeout | undefined;
  const refresh = () => void timer?.refresh();
  const stop = () => clearTimeout(timer);
  return Object.assign(stream.once('close', stop), {
    setTimeout(ms: number): void {
      stop();
      timer = ms ? setTimeout(() => stream.emit('timeout'), ms) : undefined;
      stream.off('data', refresh).on('data', refresh).off('drain', refresh).on('drain', refresh);
    },
  });
}
