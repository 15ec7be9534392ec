import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { isIP } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Duplex } from 'node:stream';

export interface ZodeServer {
  readonly host: string;
  readonly port: number;
  /** PEM texts; a server that none of them vouches for is refused. */
  readonly trustedRoots: readonly string[];
  /** The protocol in which the connection is first asked to become a protected one. */
  readonly startTls?: 'smtp' | 'imap' | 'pop3';
}

/** RFC 9189: the suites of the national algorithms, as the system's openssl names them. */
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

export class ZodeTlsError extends Error {
  override name = 'ZodeTlsError';
}

/** Whether this system can speak TLS with the national suites. */
const isZodeTlsAvailable = (): boolean =>
  ENGINE_FOLDERS.some((folder) => existsSync(join(folder, 'gost.so')));

/**
 * A protected connection to the server through the system's openssl, which runs as a program of its own:
 * Node.js cannot speak these suites. Resolves once the server's certificate has been accepted.
 */
export async function openZodeTunnel(server: ZodeServer): Promise<Duplex> {
  const { child, dispose } = await startClient(server, ['-quiet']);
  let report = '';
  const stream = Duplex.from({ readable: child.stdout, writable: child.stdin });
  // A refusal reaches the caller below; later ones whoever uses the stream.
  stream.on('error', () => {});
  // The request is written at once and kept by the pipe until the handshake is over; a refusal ends the program.
  const ended = new Promise<never>((_, reject) => {
    child.stderr.setEncoding('utf8').on('data', (text: string) => (report = (report + text).slice(-4000)));
    child.once('error', reject);
    child.once('close', (code) => {
      void dispose();
      if (code) stream.destroy(new ZodeTlsError(reasonOf(report, server)));
      reject(new ZodeTlsError(reasonOf(report, server)));
    });
  });
  ended.catch(() => {});
  stream.once('close', () => child.kill());
  await Promise.race([accepted(child, () => report), ended]);
  return stream;
}

/** The server's own certificate comes first. */
export async function readZodeChain(server: ZodeServer): Promise<string[]> {
  const { child, dispose } = await startClient(server, ['-showcerts']);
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
  const chain = output.match(/-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g) ?? [];
  if (code !== 0 || chain.length === 0) throw new ZodeTlsError(reasonOf(report, server));
  return chain;
}

async function startClient(
  { host, port, trustedRoots, startTls }: ZodeServer,
  mode: readonly string[],
): Promise<{ child: ChildProcessWithoutNullStreams; dispose: () => Promise<void> }> {
  if (!isZodeTlsAvailable()) {
    throw new ZodeTlsError('TLS с алгоритмами ГОСТ недоступен: установите openssl и libengine-gost-openssl');
  }
  if (trustedRoots.length === 0) throw new ZodeTlsError(`${host}: no trusted root certificate`);
  const folder = await mkdtemp(join(tmpdir(), 'zode-tls-'));
  const [settings, roots] = [join(folder, 'engine.cnf'), join(folder, 'roots.pem')];
  await Promise.all([writeFile(settings, ENGINE_SETTINGS), writeFile(roots, trustedRoots.join('\n'))]);
  const isAddress = isIP(host) !== 0;
  const args = [
    's_client',
    ...mode,
    ...['-connect', isIP(host) === 6 ? `[${host}]:${port}` : `${host}:${port}`],
    ...(isAddress ? ['-noservername', '-verify_ip', host] : ['-servername', host, '-verify_hostname', host]),
    ...['-tls1_2', '-cipher', SUITES],
    ...['-no-CApath', '-no-CAstore', '-CAfile', roots, '-verify_return_error', '-verify', '10'],
    ...(startTls ? ['-starttls', startTls] : []),
  ];
  const child = spawn('openssl', args, { env: { ...process.env, OPENSSL_CONF: settings } });
  child.stdin.on('error', () => {});
  return { child, dispose: () => rm(folder, { recursive: true, force: true }) };
}

/** openssl tells on its error output that each certificate was accepted, the server's own (depth 0) last. */
function accepted(child: ChildProcessWithoutNullStreams, report: () => string): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      child.kill();
      reject(new ZodeTlsError('The server does not finish the TLS handshake'));
    }, HANDSHAKE_MS);
    const look = (): void => {
      if (!/^depth=0 [^\n]*\nverify return:1/m.test(report())) return;
      clearTimeout(timer);
      resolve();
    };
    child.stderr.on('data', look);
    child.once('close', () => clearTimeout(timer));
  });
}

function reasonOf(report: string, { host }: ZodeServer): string {
  const line = /verify error:[^\n]*|(?:alert|error)[^\n]*/i.exec(report)?.[0] ?? 'the connection was closed';
  return `${host}: ${line.replace(/^.*:(?=[^:]+$)/, '').trim()}`;
}
