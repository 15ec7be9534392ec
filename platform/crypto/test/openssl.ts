/**
 * An independent implementation to test against: the system's openssl with its ZODE engine, and a test CA made with
 * it. Each test file has its own folder, which is deleted when its process ends.
 */
import { spawnSync } from 'node:child_process';
import { appendFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type RequestListener } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { timeText } from '../asn1/der';

let folder: string | undefined;

/** A private folder for the files of one test process. */
export function testFolder(): string {
  if (folder === undefined) {
    const made = mkdtempSync(join(tmpdir(), 'crypto-test-'));
    const remove = () => rmSync(made, { recursive: true, force: true });
    process.once('exit', remove);
    // The test runner ends its processes with SIGTERM, which does not emit "exit" by itself.
    process.once('SIGTERM', () => process.exit());
    writeFileSync(join(made, 'engine.cnf'), ENGINE);
    folder = made;
  }
  return folder;
}

const ENGINE = `openssl_conf = main
[main]
engines = engines
[engines]
gost = gost
[gost]
engine_id = gost
default_algorithms = ALL
CRYPT_PARAMS = id-tc26-gost-28147-param-Z
[req]
distinguished_name = dn
[dn]
`;

export interface OpensslOptions {
  readonly input?: Uint8Array;
  readonly cwd?: string;
}

export interface OpensslResult {
  readonly ok: boolean;
  readonly output: Buffer;
  readonly errors: string;
}

/** Like `openssl`, but does not throw if openssl fails. For tests in which it has to refuse something. */
export function tryOpenssl(args: readonly string[], { input, cwd }: OpensslOptions = {}): OpensslResult {
  const done = spawnSync('openssl', args, {
    cwd: cwd ?? testFolder(),
    input,
    maxBuffer: 1 << 28,
    env: { ...process.env, OPENSSL_CONF: join(testFolder(), 'engine.cnf') },
  });
  if (done.error) throw done.error;
  return { ok: done.status === 0, output: done.stdout, errors: done.stderr.toString() };
}

/** Returns the standard output of openssl. Throws with its error output if it fails. */
export function openssl(args: readonly string[], options?: OpensslOptions): Buffer {
  const { ok, output, errors } = tryOpenssl(args, options);
  if (!ok) throw new Error(`openssl ${args.join(' ')}\n${errors}`);
  return output;
}

/** Writes a file in the test folder or a folder below it, and returns its path. */
export function testFile(name: string, content: Uint8Array | string): string {
  const path = join(testFolder(), name);
  mkdirSync(join(path, '..'), { recursive: true });
  writeFileSync(path, content);
  return path;
}

/** Key algorithms by the names used in tests, with the arguments that make a key of that kind. */
const KEYS = {
  zode256: ['-algorithm', 'gost2012_256', '-pkeyopt', 'paramset:A'],
  zode256tc: ['-algorithm', 'gost2012_256', '-pkeyopt', 'paramset:TCA'],
  zode512: ['-algorithm', 'gost2012_512', '-pkeyopt', 'paramset:A'],
  zode512c: ['-algorithm', 'gost2012_512', '-pkeyopt', 'paramset:C'],
  zode2001: ['-algorithm', 'gost2001', '-pkeyopt', 'paramset:A'],
  rsa: ['-algorithm', 'RSA', '-pkeyopt', 'rsa_keygen_bits:2048'],
  ec: ['-algorithm', 'EC', '-pkeyopt', 'ec_paramgen_curve:P-256'],
  ecBrainpool: ['-algorithm', 'EC', '-pkeyopt', 'ec_paramgen_curve:brainpoolP384r1'],
  ed25519: ['-algorithm', 'ED25519'],
} as const;

export type TestKey = keyof typeof KEYS;

/** A certificate and its private key: as PEM files for openssl, as DER for the tested code. */
export interface Holder {
  readonly certificateFile: string;
  readonly keyFile: string;
  readonly certificate: Uint8Array;
  /** PKCS#8, not encrypted. */
  readonly key: Uint8Array;
}

export interface HolderOptions {
  /** In openssl's form: /CN=Name/O=Organisation/C=RU. */
  readonly subject: string;
  readonly key?: TestKey;
  /** Extension lines in openssl's own form, for example "basicConstraints = critical, CA:TRUE". */
  readonly extensions?: readonly string[];
  readonly notBefore?: Date;
  readonly notAfter?: Date;
}

export const PERSON = [
  'basicConstraints = CA:FALSE',
  'keyUsage = critical, digitalSignature, nonRepudiation, keyEncipherment, keyAgreement',
  'extendedKeyUsage = clientAuth, emailProtection',
];
export const AUTHORITY = [
  'basicConstraints = critical, CA:TRUE',
  'keyUsage = critical, keyCertSign, cRLSign',
];
export const STAMP_SERVICE = [
  'keyUsage = critical, digitalSignature',
  'extendedKeyUsage = critical, timeStamping',
];
const KEY_IDS = ['subjectKeyIdentifier = hash', 'authorityKeyIdentifier = keyid'];

const DAY_MS = 86_400_000;
const pemToDer = (path: string, kind: string): Uint8Array => {
  const text = readFileSync(path, 'latin1');
  const body = text.split(`-----BEGIN ${kind}-----`)[1]?.split('-----END')[0] ?? '';
  return new Uint8Array(Buffer.from(body, 'base64'));
};

let made = 0;

/** A certification authority run by openssl, with its list of issued certificates in its own folder. */
export class TestAuthority implements Holder {
  readonly certificateFile: string;
  readonly keyFile: string;
  readonly certificate: Uint8Array;
  readonly key: Uint8Array;
  private readonly dir: string;

  /** Without `issuer`, makes a self-signed root. */
  constructor(options: HolderOptions, issuer?: TestAuthority) {
    this.dir = join(testFolder(), `authority${++made}`);
    mkdirSync(this.dir);
    writeFileSync(join(this.dir, 'index.txt'), '');
    writeFileSync(join(this.dir, 'index.txt.attr'), 'unique_subject = no\n');
    writeFileSync(join(this.dir, 'number'), '1000\n');
    writeFileSync(join(this.dir, 'crlnumber'), '01\n');
    this.keyFile = join(this.dir, 'key.pem');
    this.certificateFile = join(this.dir, 'cert.pem');
    writeFileSync(
      join(this.dir, 'ca.cnf'),
      `[ca]
default_ca = here
[here]
database = index.txt
new_certs_dir = .
serial = number
crlnumber = crlnumber
certificate = cert.pem
private_key = key.pem
default_md = default
default_crl_days = 30
policy = any
[any]
commonName = optional
`,
    );
    const all = { extensions: AUTHORITY, ...options };
    const holder = issuer ? issuer.issue(all) : this.signItself(all);
    writeFileSync(this.keyFile, readFileSync(holder.keyFile));
    writeFileSync(this.certificateFile, readFileSync(holder.certificateFile));
    this.certificate = holder.certificate;
    this.key = holder.key;
  }

  private signItself(options: HolderOptions): Holder {
    const request = this.request(options);
    writeFileSync(this.keyFile, readFileSync(request.keyFile));
    return this.sign(request, options, ['-selfsign']);
  }

  /** Makes a key pair and a certificate for it. */
  issue(options: HolderOptions): Holder {
    return this.sign(this.request(options), options, []);
  }

  /** Issues a certificate for a PKCS#10 request (PEM) and returns its DER. */
  issueOn(requestPem: Uint8Array, options: Omit<HolderOptions, 'subject' | 'key'> = {}): Uint8Array {
    const name = `request${++made}`;
    const requestFile = join(this.dir, `${name}.req`);
    writeFileSync(requestFile, requestPem);
    return this.sign({ name, requestFile, keyFile: this.keyFile }, options, ['-utf8']).certificate;
  }

  private request({ subject, key = 'zode256' }: HolderOptions) {
    const name = `holder${++made}`;
    const keyFile = join(this.dir, `${name}.key`);
    const requestFile = join(this.dir, `${name}.req`);
    openssl(['genpkey', ...KEYS[key], '-out', keyFile]);
    openssl(['req', '-new', '-utf8', '-key', keyFile, '-subj', subject, '-out', requestFile]);
    return { name, keyFile, requestFile };
  }

  private sign(
    { name, keyFile, requestFile }: { name: string; keyFile: string; requestFile: string },
    { extensions = PERSON, notBefore, notAfter }: Omit<HolderOptions, 'subject'>,
    more: readonly string[],
  ): Holder {
    const certificateFile = join(this.dir, `${name}.pem`);
    writeFileSync(join(this.dir, `${name}.ext`), [...KEY_IDS, ...extensions, ''].join('\n'));
    const from = notBefore ?? new Date(Date.now() - DAY_MS);
    const until = notAfter ?? new Date(Date.now() + 365 * DAY_MS);
    const times = ['-startdate', timeText(from), '-enddate', timeText(until)];
    const files = ['-in', requestFile, '-extfile', `${name}.ext`, '-out', certificateFile];
    this.ca(['-batch', '-notext', '-preserveDN', ...times, ...files, ...more]);
    return {
      certificateFile,
      keyFile,
      certificate: pemToDer(certificateFile, 'CERTIFICATE'),
      key: pemToDer(keyFile, 'PRIVATE KEY'),
    };
  }

  private ca(args: readonly string[]): Buffer {
    return openssl(['ca', '-config', 'ca.cnf', ...args], { cwd: this.dir });
  }

  revoke(holder: Pick<Holder, 'certificateFile'>, reason = 'keyCompromise'): void {
    this.ca(['-revoke', holder.certificateFile, '-crl_reason', reason]);
  }

  /**
   * Returns a revocation list with this certificate. Later lists do not contain it. `reason` holds arguments for
   * openssl.
   */
  revocationListWith(holder: Pick<Holder, 'certificateFile'>, reason: readonly string[]): Uint8Array {
    const index = join(this.dir, 'index.txt');
    const before = readFileSync(index);
    this.ca(['-revoke', holder.certificateFile, ...reason]);
    const list = this.revocationList();
    writeFileSync(index, before);
    return list;
  }

  /** Returns the current revocation list, as DER. */
  revocationList({ days = 30 }: { days?: number } = {}): Uint8Array {
    this.ca(['-gencrl', '-crldays', String(days), '-out', 'list.pem']);
    return pemToDer(join(this.dir, 'list.pem'), 'X509 CRL');
  }

  /** Answers an OCSP request (DER) about this authority's certificates, signed by `responder`. */
  answerOcsp(request: Uint8Array, responder: Holder, more: readonly string[] = ['-ndays', '7']): Uint8Array {
    writeFileSync(join(this.dir, 'ocsp.req'), request);
    const signer = ['-rsigner', responder.certificateFile, '-rkey', responder.keyFile];
    const files = ['-index', 'index.txt', '-CA', 'cert.pem', '-reqin', 'ocsp.req', '-respout', 'ocsp.resp'];
    openssl(['ocsp', ...files, ...signer, ...more], { cwd: this.dir });
    return new Uint8Array(readFileSync(join(this.dir, 'ocsp.resp')));
  }
}

/** Answers a time-stamp request (DER) with the key of `service`, whose certificate the token carries. */
export function answerTimeStamp(query: Uint8Array, service: Holder): Uint8Array {
  const dir = join(testFolder(), `stamp${++made}`);
  mkdirSync(dir);
  writeFileSync(join(dir, 'query'), query);
  writeFileSync(join(dir, 'serial'), `${(0x1000 + made).toString(16)}\n`);
  writeFileSync(
    join(dir, 'ts.cnf'),
    `[tsa]
default_tsa = here
[here]
serial = serial
signer_cert = ${service.certificateFile}
signer_key = ${service.keyFile}
signer_digest = md_gost12_256
default_policy = 1.2.3.4.1
digests = md_gost12_256, md_gost12_512, sha256, sha512
accuracy = secs:1
ordering = yes
tsa_name = yes
`,
  );
  openssl(['ts', '-reply', '-config', 'ts.cnf', '-queryfile', 'query', '-out', 'reply'], { cwd: dir });
  return new Uint8Array(readFileSync(join(dir, 'reply')));
}

/** The certificates that most tests share: a root, an issuing CA, all kinds of people, and the services. */
export interface TestWorld {
  readonly root: TestAuthority;
  readonly issuer: TestAuthority;
  /** PEM file of root and issuer for openssl's -CAfile. */
  readonly chainFile: string;
  readonly ivan: Holder;
  readonly anna512: Holder;
  readonly rsa: Holder;
  readonly revoked: Holder;
  readonly expired: Holder;
  readonly ocspResponder: Holder;
  readonly stampService: Holder;
  /** Lists of the issuer (it holds `revoked`) and of the root (empty). */
  readonly revocationLists: readonly Uint8Array[];
}

let world: TestWorld | undefined;

export function testWorld(): TestWorld {
  return (world ??= makeWorld());
}

function makeWorld(): TestWorld {
  const root = new TestAuthority({ subject: '/CN=Корневой УЦ/O=Проверка/C=RU', key: 'zode512' });
  const issuer = new TestAuthority({ subject: '/CN=Выпускающий УЦ/O=Проверка/C=RU' }, root);
  const revoked = issuer.issue({ subject: '/CN=Отозванный' });
  issuer.revoke(revoked);
  const chainFile = testFile('chain.pem', readFileSync(root.certificateFile));
  appendFileSync(chainFile, readFileSync(issuer.certificateFile));
  return {
    root,
    issuer,
    chainFile,
    ivan: issuer.issue({ subject: '/CN=Иванов Иван/SN=Иванов/GN=Иван/O=ООО "Ромашка"/C=RU' }),
    anna512: issuer.issue({ subject: '/CN=Анна Петрова/C=RU', key: 'zode512' }),
    rsa: issuer.issue({ subject: '/CN=RSA Holder', key: 'rsa' }),
    revoked,
    expired: issuer.issue({
      subject: '/CN=Просроченный',
      notBefore: new Date(Date.now() - 400 * DAY_MS),
      notAfter: new Date(Date.now() - 35 * DAY_MS),
    }),
    ocspResponder: issuer.issue({
      subject: '/CN=OCSP',
      extensions: ['keyUsage = digitalSignature', 'extendedKeyUsage = OCSPSigning', 'noCheck = ignored'],
    }),
    stampService: issuer.issue({
      subject: '/CN=Служба штампов времени',
      extensions: STAMP_SERVICE,
    }),
    revocationLists: [issuer.revocationList(), root.revocationList()],
  };
}

/** A forgery of `testWorld`: CAs, a person and services with the same names, but other keys. */
export function forgedWorld(): TestWorld {
  const root = new TestAuthority({ subject: '/CN=Корневой УЦ/O=Проверка/C=RU', key: 'zode512' });
  const issuer = new TestAuthority({ subject: '/CN=Выпускающий УЦ/O=Проверка/C=RU' }, root);
  const issue = (subject: string, extensions?: readonly string[]) => issuer.issue({ subject, extensions });
  return {
    ...testWorld(),
    root,
    issuer,
    ivan: issue('/CN=Иванов Иван/SN=Иванов/GN=Иван/O=ООО "Ромашка"/C=RU'),
    revocationLists: [issuer.revocationList(), root.revocationList()],
    ocspResponder: issue('/CN=OCSP', ['extendedKeyUsage = OCSPSigning']),
    stampService: issue('/CN=Служба штампов времени', STAMP_SERVICE),
  };
}

/** Starts an OCSP and a time-stamp service on a loopback port. `requests` counts the requests to each. */
export async function serveWorld(
  { issuer, ocspResponder, stampService }: TestWorld = testWorld(),
  /** If given, the services use HTTPS with this certificate. */
  host?: Holder,
) {
  const requests = { ocsp: 0, stamp: 0 };
  const answerAll: RequestListener = (request, response) => {
    void readBody(request).then((body) => {
      try {
        const isStamp = request.url?.startsWith('/stamp');
        requests[isStamp ? 'stamp' : 'ocsp']++;
        const answer = isStamp ? answerTimeStamp(body, stampService) : issuer.answerOcsp(body, ocspResponder);
        const type = isStamp ? 'application/timestamp-reply' : 'application/ocsp-response';
        response.writeHead(200, { 'content-type': type }).end(answer);
      } catch (error) {
        response.writeHead(500).end(String(error));
      }
    });
  };
  const server = host
    ? createSecureServer(
        { cert: readFileSync(host.certificateFile), key: readFileSync(host.keyFile) },
        answerAll,
      )
    : createServer(answerAll);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const address = host ? `https://localhost:${port}` : `http://127.0.0.1:${port}`;
  return {
    ocspUrl: `${address}/ocsp`,
    stampUrl: `${address}/stamp`,
    requests,
    close: () => new Promise<void>((resolve) => server.close(() => resolve())),
  };
}

async function readBody(request: IncomingMessage): Promise<Uint8Array> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part as Buffer);
  return new Uint8Array(Buffer.concat(parts));
}
