import type { Duplex } from 'node:stream';
import { openZodeTunnel } from '../../net/zodeTunnel';
import { brokenConnection, MailError } from './MailError';
import type { MailServer } from './MailServer';

type Protocol = 'imap' | 'pop3' | 'smtp';

/** With STARTTLS, openssl does not pass on the greeting of the server. The mail client waits for one, so it gets this text. */
const GREETINGS: Readonly<Record<Protocol, string>> = {
  imap: '* OK ready\r\n',
  pop3: '+OK ready\r\n',
  smtp: '220 ready\r\n',
};

/** The part of a socket that mail sessions use. */
export type MailStream = Duplex & { setTimeout(ms: number): void };

/**
 * Opens a TLS connection with the Russian ZODE algorithms. The mail client waits for the server's greeting, but with STARTTLS,
 * openssl does not pass it on. The stream then begins with a substitute.
 */
export async function openZodeStream(
  server: MailServer,
  protocol: Protocol,
  connectMs: number,
): Promise<MailStream> {
  const { hostname: host, port, trustedRoots, checkCertificateEnabled, connectionType } = server;
  if (connectionType === 'ConnectionTypeClear') {
    throw new MailError('noTls', `Нет связи с ${host}: разрешены только соединения с алгоритмами ГОСТ`);
  }
  const usesStartTls = connectionType === 'ConnectionTypeStartTLS';
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), connectMs);
  try {
    const tunnel = await openZodeTunnel({
      host,
      port,
      trustedRoots,
      withoutCheck: !checkCertificateEnabled,
      startTls: usesStartTls ? protocol : undefined,
      signal: patience.signal,
    });
    if (usesStartTls) tunnel.unshift(Buffer.from(GREETINGS[protocol]));
    return watchSilence(tunnel);
  } catch (error) {
    throw brokenConnection(patience.signal.aborted ? { code: 'ETIMEDOUT' } : error, host);
  } finally {
    clearTimeout(timer);
  }
}

/** Adds the `setTimeout` of a socket: emits `timeout` if no data is received or written for so long. */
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
