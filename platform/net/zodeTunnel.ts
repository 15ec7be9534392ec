import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { isIP } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Duplex } from 'node:stream';
import type { TlsServer } from '../http/connection';

/** The server's certificate must lead to one of `trustedRoots`, unless `pinned`, `withoutCheck` or `isExamined` is set. */
export interface ZodeServer extends TlsServer {
  readonly withoutCheck?: boolean;
  /** Reports problems of the certificate, but connects all the same. */
  readonly isExamined?: boolean;
  /** Mail protocol whose STARTTLS command begins the encryption. */
  readonly startTls?: 'smtp' | 'imap' | 'pop3';
}

/** RFC 9189: the cipher suites with national algorithms, under their OpenSSL names. */
const SUITES = [
  'GOST2012-KUZNYECHIK-KUZNYECHIKOMAC',
  'GOST2012-MAGMA-MAGMAOMAC',
  'IANA-GOST2012-GOST8912-GOST8912',
  'GOST2012-GOST8912-GOST8912',
].join(':');

const ENGINE_SETTINGS = `openssl_conf = settings
[settings]
engines = engines
[engines]
gost = national
[national]
engine_id = gost
default_algorithms = ALL
`;

const ENGINE_FOLDERS = [
  '/usr/lib/x86_64-linux-gnu/engines-3',
  '/usr/lib/aarch64-linux-gnu/engines-3',
  '/usr/lib/engines-3',
  '/usr/lib64/engines-3',
];
const HANDSHAKE_MS = 30_000;

class ZodeTlsError extends Error {
  override name = 'ZodeTlsError';

  constructor(
    message: string,
    /** The error code that Node.js uses for the same failure. */
    readonly code?: string,
  ) {
    super(message);
  }
}

/** OpenSSL's numbers of certificate errors, with the codes that Node.js uses. */
const CERTIFICATE_CODES: Readonly<Record<string, string>> = {
  9: 'CERT_NOT_YET_VALID',
  10: 'CERT_HAS_EXPIRED',
  18: 'DEPTH_ZERO_SELF_SIGNED_CERT',
  19: 'SELF_SIGNED_CERT_IN_CHAIN',
  20: 'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  21: 'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
  62: 'ERR_TLS_CERT_ALTNAME_INVALID',
  64: 'ERR_TLS_CERT_ALTNAME_INVALID',
};

const WAY_TO_ZODE_TLS =
  process.platform === 'linux'
    ? 'установите openssl и модуль ГОСТ для него (в Debian это libengine-gost-openssl)'
    : 'он работает только в Linux';

/** Whether OpenSSL's engine for the national suites is installed. */
const isZodeTlsAvailable = (): boolean =>
  ENGINE_FOLDERS.some((folder) => existsSync(join(folder, 'gost.so')));

/**
 * Opens a TLS connection through the system's openssl in a child process, because Node.js does not
 * support these suites. Resolves once the server's certificate is accepted.
 */
export async function openZodeTunnel(server: ZodeServer): Promise<Duplex> {
  const { child, dispose } = await startClient(server, ['-quiet']);
  let report = '';
  child.stderr.setEncoding('utf8').on('data', (text: string) => (report = (report + text).slice(-4000)));
  const ended = new Promise<void>((resolve, reject) => {
    child.once('error', reject);
    child.once('close', (code, signal) => {
      void dispose();
      // A process that crashed or was killed may have lost the end of the answer.
      if (code || signal) reject(failureOf(report, server.pinned));
      else resolve();
    });
  });
  ended.catch(() => {});
  const refuse = (): never => {
    throw failureOf(report, server.pinned);
  };
  const stream = speakThrough(child, ended);
  // Without a listener, an error would end the process. Errors during the handshake reach the caller through the promise below.
  stream.on('error', () => {});
  await Promise.race([accepted(child, server, () => report), ended.then(refuse)]);
  return stream;
}

/**
 * Wraps the openssl process in a stream. The stream ends without an error only if openssl does, so that a cut connection never
 * passes for a complete answer. Write errors are ignored, because the answer may still be read.
 */
function speakThrough(child: ChildProcessWithoutNullStreams, ended: Promise<void>): Duplex {
  const { stdin, stdout } = child;
  const stream = new Duplex({
    allowHalfOpen: false,
    read: () => void stdout.resume(),
    write: (bytes: Buffer, _, done) => void stdin.write(bytes, () => done()),
    final: (done) => {
      stdin.end();
      done();
    },
    destroy: (error, done) => {
      child.kill();
      done(error);
    },
  });
  stdout.on('data', (part: Buffer) => {
    if (!stream.push(part)) stdout.pause();
  });
  stdout.once('end', () =>
    ended.then(
      () => stream.push(null),
      (error: Error) => stream.destroy(error),
    ),
  );
  return stream;
}

/**
 * Returns the server's certificates, its own first, and why the usual check rejects them, if it does.
 * Both results come from one connection.
 */
export async function examineZodeServer(
  server: Pick<ZodeServer, 'host' | 'port' | 'startTls' | 'trustedRoots'>,
): Promise<{ readonly chain: readonly string[]; readonly refusal?: ZodeTlsError }> {
  const { child, dispose } = await startClient({ ...server, isExamined: true }, ['-showcerts']);
  child.stdin.end();
  let output = '';
  let report = '';
  child.stdout.setEncoding('utf8').on('data', (text: string) => (output += text));
  child.stderr.setEncoding('utf8').on('data', (text: string) => (report += text));
  const timer = setTimeout(() => child.kill(), HANDSHAKE_MS);
  const code = await new Promise<number | null>((resolve, reject) => {
    child.once('error', reject).once('close', resolve);
  }).finally(() => {
    clearTimeout(timer);
    void dispose();
  });
  const chain = output.match(/-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----\n/g) ?? [];
  if (code !== 0 || chain.length === 0) throw failureOf(report);
  return report.includes('verify error:') ? { chain, refusal: failureOf(report) } : { chain };
}

/** Options of openssl for checking the server's certificate. `file` holds the trusted certificates. */
function checkOf(
  { host, trustedRoots, pinned, withoutCheck, isExamined }: ZodeServer,
  file: string,
): string[] {
  if (withoutCheck) return ['-no-CAfile'];
  const name = [isIP(host) ? '-verify_ip' : '-verify_hostname', host];
  if (isExamined) {
    return [...(trustedRoots.length > 0 ? ['-CAfile', file] : ['-no-CAfile']), '-verify', '10', ...name];
  }
  const check = ['-CAfile', file, '-verify_return_error', '-verify', '10'];
  // The pinned certificate is accepted whatever its issuer, host name, validity period and purpose.
  if (pinned) return [...check, '-partial_chain', '-no_check_time', '-purpose', 'any'];
  if (trustedRoots.length === 0) {
    throw new ZodeTlsError('нет доверенных корневых сертификатов', CERTIFICATE_CODES[20]);
  }
  return [...check, ...name];
}

async function startClient(
  server: ZodeServer,
  mode: readonly string[],
): Promise<{ child: ChildProcessWithoutNullStreams; dispose: () => Promise<void> }> {
  if (!isZodeTlsAvailable()) {
    throw new ZodeTlsError(`TLS с алгоритмами ГОСТ недоступен: ${WAY_TO_ZODE_TLS}`);
  }
  const { host, port, trustedRoots, pinned, startTls, signal } = server;
  const folder = await mkdtemp(join(tmpdir(), 'zode-tls-'));
  const dispose = () => rm(folder, { recursive: true, force: true });
  try {
    const [settings, trusted] = [join(folder, 'engine.cnf'), join(folder, 'trusted.pem')];
    await writeFile(settings, ENGINE_SETTINGS);
    await writeFile(trusted, pinned ?? trustedRoots.join('\n'));
    const args = [
      's_client',
      ...mode,
      ...['-connect', isIP(host) === 6 ? `[${host}]:${port}` : `${host}:${port}`],
      ...(isIP(host) ? ['-noservername'] : ['-servername', host]),
      ...['-tls1_2', '-cipher', SUITES],
      ...['-no-CApath', '-no-CAstore', ...checkOf(server, trusted)],
      ...(startTls ? ['-starttls', startTls] : []),
    ];
    const child = spawn('openssl', args, { env: { ...process.env, OPENSSL_CONF: settings }, signal });
    child.stdin.on('error', () => {});
    return { child, dispose };
  } catch (error) {
    await dispose();
    throw error;
  }
}

/**
 * Resolves when openssl reports on stderr that it accepts the server's own certificate (depth 0, reported last). With `pinned`,
 * a longer chain means that the pinned certificate only issued the server's own, so the server is rejected.
 */
function accepted(
  child: ChildProcessWithoutNullStreams,
  { pinned, signal }: ZodeServer,
  report: () => string,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const refuse = (error: ZodeTlsError): void => {
      child.kill();
      reject(error);
    };
    const timer = signal
      ? undefined
      : setTimeout(() => refuse(new ZodeTlsError('сервер не отвечает')), HANDSHAKE_MS);
    const look = (): void => {
      if (!/^depth=0 [^\n]*\n(?:verify error:[^\n]*\n)?verify return:1/m.test(report())) return;
      clearTimeout(timer);
      if (pinned && /^depth=[1-9]/m.test(report())) refuse(notPinned());
      else resolve();
    };
    child.stderr.on('data', look);
    child.once('close', () => clearTimeout(timer));
  });
}

const notPinned = (): ZodeTlsError => new ZodeTlsError('у сервера другой сертификат', 'NOT_PINNED');

/** Finds the reason for a failed connection in openssl's error output. */
function failureOf(report: string, pinned?: string): ZodeTlsError {
  const [, number, problem] = /verify error:num=(\d+):([^\n]*)/.exec(report) ?? [];
  if (number) return pinned ? notPinned() : new ZodeTlsError(problem!, CERTIFICATE_CODES[number]);
  const known = COMPLAINTS.find(([pattern]) => pattern.test(report));
  if (known) return new ZodeTlsError(known[1], known[2]);
  const [, reason] = /error:[0-9A-F]+:[^:]*:[^:]*:([^:\n]*)/.exec(report) ?? [];
  return new ZodeTlsError(reason ?? 'соединение прервано');
}

const COMPLAINTS: readonly [RegExp, string, string?][] = [
  [/Connection refused/, 'сервер не принимает соединения', 'ECONNREFUSED'],
  [/Name or service not known|name resolution/, 'адрес не найден', 'ENOTFOUND'],
  [/errno=104|unexpected eof/, 'соединение прервано', 'ECONNRESET'],
  [
    /handshake failure|protocol version|unsupported protocol/,
    'сервер не поддерживает TLS с алгоритмами ГОСТ',
  ],
];
