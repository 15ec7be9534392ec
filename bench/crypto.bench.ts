/**
 * Compares the speed of platform/crypto with that of the system's openssl and its ZODE engine. A ratio above 1 means that
 * platform/crypto is faster.
 */
import { spawn, spawnSync } from 'node:child_process';
import { randomFillSync } from 'node:crypto';
import { once } from 'node:events';
import { closeSync, openSync, rmSync, writeSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { signDigest, verifyDigest } from '../platform/crypto/algorithms/zodeSignature';
import { digestContent } from '../platform/crypto/cms/content';
import { DataFormat, EncryptAlg, cms, configureProvider, pki } from '../platform/crypto';
import { parsePkcs8, publicKeyOfPrivate } from '../platform/crypto/keys/privateKey';
import { openssl, testFolder, testWorld, type Holder } from '../platform/crypto/test/openssl';
import { aProviderFolder, done, installHolder, trustWorld } from '../platform/crypto/test/providerFolder';

const MB = 1024 * 1024;
/**
 * With this content type, `data` holds the path of a file instead of its bytes.
 */
const { url } = cms.SignedDataContentType;
const at = (name: string): string => join(testFolder(), name);

/**
 * Writes the same random block of 1 MB again and again, which is much quicker than new random
 * bytes for the whole file. Sizes are therefore rounded up to whole MB.
 */
function makeFile(name: string, size: number): string {
  const path = at(name);
  const piece = randomFillSync(Buffer.alloc(MB));
  const file = openSync(path, 'w');
  for (let written = 0; written < size; written += MB) writeSync(file, piece);
  closeSync(file);
  return path;
}

/**
 * A detached signature leaves the content out of the target file, so `verify` must then be given
 * the path of the content. An attached one contains it.
 */
async function sign(from: string, certificate: pki.Certificate, target: string, detached: boolean) {
  const data = new cms.SignedData();
  data.policies = detached ? ['detached'] : [];
  data.content = { type: url, data: from };
  await done((callback) => data.signAsync(certificate, callback));
  await done((callback) => data.saveAsync(target, DataFormat.DER, callback));
}

async function verify(signature: string, content?: string): Promise<void> {
  const data = new cms.SignedData();
  await done((callback) => data.loadAsync(signature, DataFormat.DER, callback));
  if (content) data.content = { type: url, data: content };
  // An invalid signature is reported as `false` and not as an error. Without this check, a failed
  // verification would be timed like a good one.
  if (!(await done<boolean>((callback) => data.verifyAsync(callback)))) throw new Error('Signature broken');
}

async function encrypt(from: string, target: string, algorithm: EncryptAlg, holder: pki.Certificate) {
  const cipher = new pki.Cipher();
  const recipients = new pki.CertificateCollection();
  recipients.push(holder);
  cipher.recipientsCerts = recipients;
  await done((callback) => cipher.encryptAsync(from, target, callback, algorithm, DataFormat.DER));
}

const decrypt = (from: string, target: string): Promise<void> =>
  done((callback) => new pki.Cipher().decryptAsync(from, target, callback));

/**
 * Awaits the result, so it can time both synchronous and asynchronous work.
 */
async function time(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Marks a row with "<" if the ratio misses its target: 0.85 is marked where 0.9 is wanted, 1.05 is
 * not where 1 is wanted.
 */
const line = (name: string, ours: string, theirs: string, ratio: number, wanted: number): void =>
  console.log(
    [
      name.padEnd(34),
      ours.padStart(10),
      theirs.padStart(10),
      ratio.toFixed(2).padStart(8),
      String(wanted).padStart(8),
      ratio < wanted ? '  <' : '',
    ].join(''),
  );

const ms = (value: number): string => `${value.toFixed(0)} ms`;
const us = (value: number): string => `${value.toFixed(0)} us`;

/** Compares the fastest of three runs each, because other programs can only slow a run down. */
async function compare(name: string, wanted: number, ours: () => unknown, theirs: readonly string[]) {
  const [ourTimes, theirTimes]: [number[], number[]] = [[], []];
  // Both sides take turns, so that a slow phase of the computer does not hit only one of them.
  for (let run = 0; run < 3; run++) {
    ourTimes.push(await time(ours));
    theirTimes.push(await time(() => openssl(theirs)));
  }
  const [our, their] = [Math.min(...ourTimes), Math.min(...theirTimes)];
  // Their time is divided by ours: 500 ms against 400 ms gives 1.25, which means that ours is
  // faster.
  line(name, ms(our), ms(their), their / our, wanted);
}

/**
 * The order of the comparisons matters, because later ones read files that earlier ones wrote:
 * "d.sig", "theirs.sig" and "theirs.enc".
 */
async function compareFiles(ivan: pki.Certificate, { certificateFile, keyFile }: Holder, chainFile: string) {
  const file = makeFile('large', 200 * MB);
  // Without `-binary`, openssl would convert line ends as in a text and process other bytes than
  // ours.
  const cmsOf = (...args: string[]) => ['cms', '-binary', ...args];
  const signer = ['-signer', certificateFile, '-inkey', keyFile, '-outform', 'DER', '-in', file];
  // The verified content goes to /dev/null, so that writing 200 MB to the disk does not count for
  // openssl.
  const check = ['-verify', '-inform', 'DER', '-CAfile', chainFile, '-out', '/dev/null'];

  await compare('hash', 0.9, () => digestContent({ kind: 'file', path: file }, 'zode256'), [
    'dgst',
    '-md_gost12_256',
    file,
  ]);
  await compare(
    'sign, detached',
    0.9,
    () => sign(file, ivan, at('d.sig'), true),
    cmsOf('-sign', ...signer, '-out', at('theirs.sig')),
  );
  await compare(
    'verify, detached',
    0.9,
    () => verify(at('d.sig'), file),
    cmsOf(...check, '-in', at('d.sig'), '-content', file),
  );
  // Overwrites the detached "theirs.sig" with an attached one, which the next comparison needs.
  // `-stream` lets openssl process the content piece by piece.
  await compare(
    'sign, attached',
    1,
    () => sign(file, ivan, at('a.sig'), false),
    cmsOf('-sign', '-nodetach', '-stream', ...signer, '-out', at('theirs.sig')),
  );
  const theirs = at('theirs.sig');
  // Both sides verify the same file, the one made by openssl, so a different structure of the
  // files cannot distort the ratio.
  await compare('verify, attached', 2, () => verify(theirs), cmsOf(...check, '-in', theirs));

  for (const [name, algorithm, theirs] of [
    ['28147-89', EncryptAlg.ZODE_28147, '-gost89'],
    ['Magma', EncryptAlg.ZODE_R3412_2015_M, '-magma-ctr-acpkm'],
    ['Kuznyechik', EncryptAlg.ZODE_R3412_2015_K, '-kuznyechik-ctr-acpkm'],
  ] as const) {
    const output = ['-outform', 'DER', '-out', at('theirs.enc')];
    // Writes "theirs.enc" anew for each cipher. The decryption below depends on it.
    await compare(
      `encrypt, ${name}`,
      1,
      () => encrypt(file, at('e.enc'), algorithm, ivan),
      cmsOf('-encrypt', '-stream', theirs, '-in', file, ...output, certificateFile),
    );
    const key = ['-recip', certificateFile, '-inkey', keyFile, '-out', at('theirs.out')];
    // Both sides decrypt the message made by openssl in this round, so this also shows that ours
    // can read the format of openssl.
    await compare(
      `decrypt, ${name}`,
      1,
      () => decrypt(at('theirs.enc'), at('e.out')),
      cmsOf('-decrypt', '-inform', 'DER', '-in', at('theirs.enc'), ...key),
    );
  }
}

/** Compares the speed of signing and verifying a digest with that of openssl, without the time for files and processes. */
function compareSignatures(name: string, { key, keyFile }: Holder): void {
  const privateKey = parsePkcs8(key);
  const { zode } = publicKeyOfPrivate(privateKey);
  // Narrows the types too: only a key of this kind has the curve and value used below.
  if (privateKey.kind !== 'zode' || !zode) throw new Error('A ZODE key expected');
  const { curve, value } = privateKey;
  // The bytes 0, 1, 2 and so on serve as the digest. Its content does not matter here, only that
  // its length equals the size of the curve.
  const digest = Uint8Array.from({ length: curve.size }, (_, i) => i);
  const signature = signDigest(curve, value, digest);
  // Returns the microseconds for one call. The first 20 calls are not counted, so that the code is
  // warm. Then groups of 20 run for at least a second, which keeps the cost of reading the clock
  // small. 5000 calls in 1000 ms are 0.2 ms or 200 us each.
  const speed = (work: () => unknown): number => {
    for (let i = 0; i < 20; i++) work();
    const start = performance.now();
    let count = 0;
    while (performance.now() - start < 1000) {
      for (let i = 0; i < 20; i++) work();
      count += 20;
    }
    // Reads the clock again, because the last group ends somewhat after the second is over.
    return ((performance.now() - start) / count) * 1000;
  };
  // The path starts at the current folder, so the benchmark must be started from the root of the
  // project.
  const script = join(process.cwd(), 'bench', 'signatureSpeed.py');
  const env = { ...process.env, OPENSSL_CONF: at('engine.cnf') };
  // Blocks until the script has ended, so it does not compete with our own measurement below. The
  // script prints two numbers separated by a space, signing first.
  const run = spawnSync('python3', [script, keyFile, String(curve.size), '1'], { env });
  const [theirSign = NaN, theirCheck = NaN] = run.stdout.toString().split(' ').map(Number);
  const [ourSign, ourCheck] = [
    speed(() => signDigest(curve, value, digest)),
    speed(() => verifyDigest(curve, zode.point, digest, signature)),
  ];
  // A target of 0.3 allows ours to take up to about 3.3 times as long as openssl.
  line(`signature alone, ${name}`, us(ourSign), us(theirSign), theirSign / ourSign, 0.3);
  line(`check alone, ${name}`, us(ourCheck), us(theirCheck), theirCheck / ourCheck, 0.3);
}

/** Measures how much faster 8 files are signed in parallel. 8 processes of openssl show what the computer can reach. */
async function measureThreads(ivan: pki.Certificate): Promise<void> {
  const files = Array.from({ length: 8 }, (_, i) => makeFile(`side${i}`, 50 * MB));
  const signAll = (some: readonly string[]) =>
    Promise.all(some.map((file) => sign(file, ivan, `${file}.sig`, true)));
  // The configuration file in the test folder makes the ZODE digest available to the openssl
  // processes started below.
  const env = { ...process.env, OPENSSL_CONF: at('engine.cnf') };
  const hashAll = (some: readonly string[]) =>
    Promise.all(
      some.map((file) => once(spawn('openssl', ['dgst', '-md_gost12_256', file], { env }), 'exit')),
    );
  // Compares eight times the duration of one file with the duration of all eight together. If one
  // takes 100 ms and all take 200 ms, the gain is 800 / 200 = 4.0. The first pass is not timed and
  // fills the caches.
  const gain = async (work: (some: readonly string[]) => Promise<unknown>): Promise<string> => {
    await work(files);
    const one = await time(() => work(files.slice(0, 1)));
    return ((one * 8) / (await time(() => work(files)))).toFixed(1);
  };
  // The two gains are awaited one after the other, so the measurements do not take processor cores
  // from each other.
  console.log(
    `\n8 files at once are signed ${await gain(signAll)} times as fast as one after the other; ` +
      `openssl in 8 processes: ${await gain(hashAll)} times (${availableParallelism()} cores)`,
  );
}

/** Runs in a separate process, because only the peak memory of a whole process can be measured. */
function measureMemory(): void {
  // Starts this same script with the argument "memory", which leads to the short branch at the end
  // of the file.
  const run = spawnSync(process.execPath, [process.argv[1]!, 'memory'], { encoding: 'utf8' });
  if (run.status !== 0) throw new Error(run.stderr);
  console.log(`1 GB signed and verified, attached: ${run.stdout.trim()} MB of memory at most (200 wanted)`);
}

const world = testWorld();
// The child process of `measureMemory` runs this setup too, because it shares no state with its
// parent.
configureProvider(aProviderFolder());
trustWorld(world);
const ivan = installHolder(world.ivan);
// Prints nothing but the number, because the parent puts the whole output into its own line.
// `maxRSS` is in kilobytes, so dividing by 1024 gives MB.
if (process.argv[2] === 'memory') {
  const file = makeFile('gigabyte', 1024 * MB);
  await sign(file, ivan, `${file}.sig`, false);
  await verify(`${file}.sig`);
  console.log(Math.round(process.resourceUsage().maxRSS / 1024));
} else {
  console.log(
    `${'200 MB'.padEnd(34)}${'ours'.padStart(10)}${'openssl'.padStart(10)}${'ratio'.padStart(8)}${'wanted'.padStart(8)}`,
  );
  await compareFiles(ivan, world.ivan, world.chainFile);
  compareSignatures('256 bit', world.ivan);
  compareSignatures('512 bit', world.anna512);
  // Frees the disk space of the large files before the next measurements write 400 MB and then
  // more than 1 GB. `force` ignores files that do not exist.
  for (const name of ['large', 'a.sig', 'e.enc', 'e.out', 'theirs.enc', 'theirs.out', 'theirs.sig']) {
    rmSync(at(name), { force: true });
  }
  await measureThreads(ivan);
  measureMemory();
}
