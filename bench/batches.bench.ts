/**
 * Measures whole batches of many small files and of a few large ones. "cores" is the average number of busy processor cores,
 * "main thread" is how busy the worker's main thread was.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { DataFormat } from '../platform/crypto';
import { testWorld } from '../platform/crypto/test/openssl';
import { installHolder } from '../platform/crypto/test/providerFolder';
import type { ProcessFileResult, ProcessOperations } from '../src/types/batches';
import type { SignParams } from '../src/types/processing';
import { answerAsServices, startServices } from './stampServices';

/**
 * A batch of `count` files with `size` bytes each. `measure` uses both numbers to turn the time of
 * a batch into time per file and throughput.
 */
interface Lot {
  readonly count: number;
  readonly size: number;
}
/**
 * 500 files of 10,000 bytes are only 5 MB, so the work done once per file dominates. The 16 large
 * files hold 800 MB, so there the throughput counts.
 */
const SMALL: Lot = { count: 500, size: 10_000 };
const LARGE: Lot = { count: 16, size: 50_000_000 };
const LONG_TERM: Lot = { count: 3000, size: 10_000 };

/**
 * Temporary home folder, which also determines the data folders. The child process that `startServices` starts needs none,
 * because it only runs the OCSP and time stamp servers.
 */
const home = process.send ? '' : mkdtempSync(join(tmpdir(), 'batches-bench-'));
// Must run before `run` imports the backend modules. Later calls of `tmpdir()` follow TMPDIR as
// well.
if (home) for (const variable of ['HOME', 'TMPDIR']) process.env[variable] = home;

const HEADINGS = ['ms a file', 'MB / s', 'cores', 'main thread'];
const column = (cell: string): string => cell.padStart(13);

/**
 * Reads three counters before the work and takes their differences afterwards, so whatever ran
 * earlier in the process does not count. If `work` fails, no row is printed.
 */
async function measure(name: string, { count, size }: Lot, work: () => Promise<void>): Promise<void> {
  const [start, cpu, loop] = [performance.now(), process.cpuUsage(), performance.eventLoopUtilization()];
  await work();
  const elapsed = performance.now() - start;
  const { user, system } = process.cpuUsage(cpu);
  // 500 files of 10,000 bytes in 1000 ms give 2.00 ms a file and 5,000,000 / 1000 / 1000 = 5.0 MB
  // / s. Processor time comes in microseconds: 3,000,000 of them within these 1000 ms are 3.0
  // cores.
  const row = [
    (elapsed / count).toFixed(2),
    ((count * size) / elapsed / 1000).toFixed(1),
    ((user + system) / 1000 / elapsed).toFixed(1),
    `${(performance.eventLoopUtilization(loop).utilization * 100).toFixed(0)} %`,
  ];
  console.log(`${count} x ${size / 1000} KB: ${name}`.padEnd(48) + row.map(column).join(''));
}

async function run(): Promise<void> {
  // Imported here and not at the top, because static imports would load the backend before HOME
  // and TMPDIR are changed.
  const { openOperations } = await import('../src/backend/crypto/signing.fixture');
  await openOperations();
  const { processFile } = await import('../src/backend/batches/processFile');
  const { reverseProcessFile } = await import('../src/backend/batches/reverseProcessFile');
  const world = testWorld();
  const [ivan, anna] = [world.ivan, world.anna512].map((holder) => ({
    x509: installHolder(holder).export(DataFormat.PEM).toString(),
  }));

  // Runs one batch in a new folder and returns the paths of everything in it afterwards, the
  // source files as well as the results.
  const signAndMore = async (
    lot: Lot,
    processOperations: ProcessOperations,
    signParams: Partial<SignParams> = {},
  ): Promise<string[]> => {
    const folder = mkdtempSync(join(home, 'files-'));
    const paths = Array.from({ length: lot.count }, (_, i) => join(folder, `договор ${i}.txt`));
    // Random bytes hardly compress, so archiving gets no easy input. The files are written before
    // the clock starts.
    for (const path of paths) writeFileSync(path, randomBytes(lot.size));
    const requests = paths.map((filePath) => ({
      processOperations,
      signCert: ivan,
      encryptCerts: [ivan!, anna!],
      tmpDirName: 'bench',
      filePath,
      callbackChannel: filePath,
      signParams: { signType: 'attached' as const, settingsCMS: {}, ...signParams },
      encryptParams: {},
    }));
    let status = '';
    const { signatureStandard = '' } = signParams;
    await measure(`${Object.keys(processOperations).join(', ')} ${signatureStandard}`, lot, () =>
      processFile(requests, (_, data) => {
        // The callback also receives other reports, so only objects with a result status are kept.
        // The last one wins.
        if (typeof data === 'object' && 'resultStatus' in data)
          status = (data as ProcessFileResult).resultStatus;
      }),
    );
    // The status is still empty if no result was ever reported, so that case fails here too
    // instead of passing as a fast run.
    if (status !== 'Операция выполнена успешно') throw new Error(status);
    return readdirSync(folder).map((name) => join(folder, name));
  };

  console.log(`${availableParallelism()} cores`.padEnd(48) + HEADINGS.map(column).join(''));
  const services = await startServices(world.ivan.certificate);
  try {
    const signParams = { signatureStandard: 'CAdES-XLT1', settingsCAdES: services };
    await signAndMore(LONG_TERM, { sign: true }, signParams);
  } finally {
    services.close();
  }
  for (const lot of [SMALL, LARGE]) {
    await signAndMore(lot, { sign: true });
    await signAndMore(lot, { archiving: true });
    const made = await signAndMore(lot, { sign: true, encrypt: true });
    // The folder also holds the source files, so only the encrypted results are passed on to be
    // turned back.
    const files = made
      .filter((path) => path.endsWith('.enc'))
      .map((filePath) => ({ filePath, callbackChannel: filePath, tmpDirName: 'back' }));
    await measure('back again', lot, () => reverseProcessFile({ files, unzipNeeded: false }, () => {}));
  }
}

// Node sets `process.send` only in a process started with an IPC channel, so the same module can
// play both roles. The home folder is removed even if the run fails.
if (process.send) answerAsServices();
else await run().finally(() => rmSync(home, { recursive: true, force: true }));
