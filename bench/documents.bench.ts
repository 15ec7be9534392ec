/**
 * Measures signing and verifying small files, one after the other and several at once. "cores" is the average number of busy
 * processor cores. "main thread" is the processor time of the main thread for each file, which limits the speed even with more
 * threads.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { pki } from '../platform/crypto';
import { testWorld } from '../platform/crypto/test/openssl';
import { installHolder } from '../platform/crypto/test/providerFolder';
import { measureStamps } from './measureStamps';
import { measureWorkspace } from './measureWorkspace';

const FILES = 500;
const AT_ONCE = 8;

/** Temporary home folder, which also determines the data folders. */
const folder = mkdtempSync(join(tmpdir(), 'documents-bench-'));
// Must happen before `run` imports the backend, which is why that import is dynamic.
for (const variable of ['HOME', 'TMPDIR']) process.env[variable] = folder;

/** Processor time of this thread in milliseconds. */
const threadTimeMs = (): number =>
  Number(readFileSync('/proc/thread-self/schedstat', 'latin1').split(' ')[0]) / 1e6;

/**
 * Works through the items with `atOnce` loops that share one list. A failing item rejects the
 * whole measurement, and no row is printed.
 */
async function measure(
  name: string,
  atOnce: number,
  items: readonly string[],
  work: (item: string) => Promise<void>,
) {
  const waiting = [...items];
  const [start, cpu, own] = [performance.now(), process.cpuUsage(), threadTimeMs()];
  const next = async (): Promise<void> => {
    // Each loop takes its next item as soon as it is free, so a slow file does not hold up the
    // others. `pop` returns `undefined` once the list is empty, which ends the loop. The items are
    // taken from the end.
    for (let item; (item = waiting.pop()) !== undefined;) await work(item);
  };
  await Promise.all(Array.from({ length: atOnce }, next));
  const elapsed = performance.now() - start;
  const { user, system } = process.cpuUsage(cpu);
  // 500 files in 1000 ms give 2.00 ms a file and 500 files / s. If the main thread was busy for
  // 250 ms of that, the last column shows 0.50.
  const row = [
    (elapsed / items.length).toFixed(2),
    ((items.length / elapsed) * 1000).toFixed(0),
    ((user + system) / 1000 / elapsed).toFixed(1),
    ((threadTimeMs() - own) / items.length).toFixed(2),
  ];
  console.log(`${name}, ${atOnce} at once`.padEnd(30) + row.map((cell) => cell.padStart(13)).join(''));
}

async function run(): Promise<void> {
  const { aSignOrder, openOperations } = await import('../src/backend/crypto/signing.fixture');
  const { signFile, getSignProps } = await openOperations();
  const { ivan, anna512 } = testWorld();
  console.log(`${FILES} files of 10 KB, ${availableParallelism()} cores`);
  console.log(
    ' '.repeat(30) +
      ['ms a file', 'files / s', 'cores', 'main thread'].map((cell) => cell.padStart(13)).join(''),
  );

  // Takes the certificate first and returns the function for one file, which is the form `measure`
  // expects. An invalid signature stops the benchmark instead of counting as a quick success.
  const sign = (certPkiObject: pki.Certificate) => async (filePath: string) => {
    const { files } = await signFile(aSignOrder({ certPkiObject, filePath }));
    if (!files[0]?.signProps?.[0]?.isValid) throw new Error(`${filePath} is not signed`);
  };
  // Reads the ".sig" file that signing has put beside the document, so `sign` must have run on the
  // same paths before.
  const check = async (filePath: string) => {
    const [signer] = await getSignProps(`${filePath}.sig`);
    if (!signer?.isValid) throw new Error(`${filePath} does not verify`);
  };
  for (const [bits, holder] of [
    [256, ivan],
    [512, anna512],
  ] as const) {
    const certificate = installHolder(holder);
    for (const atOnce of [1, AT_ONCE]) {
      // Each combination gets its own folder, such as "256-1" or "512-8", so no run meets
      // signatures of an earlier one.
      const own = join(folder, `${bits}-${atOnce}`);
      mkdirSync(own);
      const paths = Array.from({ length: FILES }, (_, i) => join(own, `${i}.pdf`));
      // Fills each file with its own repeated path, so that no two files have the same content.
      for (const path of paths) writeFileSync(path, Buffer.alloc(10_240, path));
      await measure(`sign, ${bits} bit`, atOnce, paths, sign(certificate));
      await measure(`verify, ${bits} bit`, atOnce, paths, check);
    }
  }
}

try {
  await run();
  await measureStamps(folder);
  await measureWorkspace();
} finally {
  // Runs after a failure as well; the error is still reported afterwards.
  rmSync(folder, { recursive: true, force: true });
}
