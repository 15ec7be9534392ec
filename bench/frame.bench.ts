/**
 * Measures how long the preloader and the main window take to appear, the processor time of a start, the memory of all processes
 * when idle, and the time for a call from the page to the backend worker and back.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { startDisplay, type TestDisplay } from '../platform/shell/testing/startDisplay';
import { startMailServers } from '../test/flows/startMailServers';
import { Workstation } from '../test/flows/workstation';

const STARTS = 5;
const CALLS = 2000;
/** Pause before the memory of the idle program is measured, so that the threads and caches of its start have been released. */
const REST_MS = 90_000;
const SCREEN = { width: 1600, height: 1000 };

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Reads a file such as "stat" from the "/proc" folder of each process of the program. */
const readProcFiles = (station: Workstation, file: string): string[] =>
  station.processes().map((pid) => readFileSync(`/proc/${pid}/${file}`, 'utf8'));

const sumOf = (numbers: readonly number[]): number => numbers.reduce((sum, one) => sum + one, 0);

/**
 * Processor time of a process and its ended children in milliseconds, from fields 14 to 17 of "/proc/PID/stat". Skips the
 * program's name first, because it may contain spaces, which also separate the fields.
 */
const processorMs = (stat: string): number =>
  stat
    .slice(stat.lastIndexOf(')') + 2)
    .split(' ')
    .slice(11, 15)
    .reduce((sum, ticks) => sum + 10 * Number(ticks), 0);

/**
 * Returns a function that reads one kind of memory from "/proc/PID/smaps_rollup". Memory shared by several processes is divided
 * between them.
 */
const megabytes = (kind: 'Anon' | 'Shmem' | 'File') => (rollup: string) =>
  Number(new RegExp(`^Pss_${kind}:\\s+(\\d+)`, 'm').exec(rollup)?.[1]) / 1024;

/**
 * Returns for each start the milliseconds until the preloader is visible in the middle of the screen, until the larger main
 * window is visible beside it, and the processor time.
 */
async function measureStarts(display: TestDisplay) {
  const times = { first: [] as number[], window: [] as number[], processor: [] as number[] };
  const station = new Workstation({ display: display.env });
  const painted = async (x: number) => {
    while ((await display.colorAt(x, SCREEN.height / 2)) === 0) await pause(5);
    return performance.now();
  };
  try {
    // The first start is not counted, because it creates the data folder and fills caches.
    for (let start = 0; start <= STARTS; start++) {
      const begun = performance.now();
      const program = spawn('npm', ['start'], { env: station.env, stdio: 'ignore', detached: true });
      const first = await painted(SCREEN.width / 2);
      const window = await painted(SCREEN.width / 5);
      await pause(3000);
      if (start > 0) {
        times.first.push(first - begun);
        times.window.push(window - begun);
        times.processor.push(sumOf(readProcFiles(station, 'stat').map(processorMs)));
      }
      process.kill(-program.pid!, 'SIGTERM');
      await once(program, 'exit');
      await station.hasEnded();
    }
  } finally {
    await station.end();
  }
  return times;
}

/**
 * Measures the idle program with two mail accounts. Program files in memory are counted separately, because a file counts only in
 * part if other running programs use it, too.
 */
async function measureMemory(display: TestDisplay) {
  const station = new Workstation({ display: display.env });
  const town = await startMailServers();
  try {
    const page = await station.start();
    for (const email of ['olga@office.ru', 'boris@office.ru']) {
      await town.put(email, Buffer.from('Message-ID: <1@office>\r\nSubject: 1\r\n\r\n1\r\n'));
      await town.addAccount(page, email, email);
    }
    await station.restart();
    await pause(REST_MS);
    const rollups = readProcFiles(station, 'smaps_rollup');
    const sum = (kind: Parameters<typeof megabytes>[0]) => sumOf(rollups.map(megabytes(kind)));
    return { own: sum('Anon') + sum('Shmem'), files: sum('File') };
  } finally {
    await station.end();
    await town.stop();
  }
}

async function measureCalls(): Promise<number[]> {
  const station = new Workstation();
  try {
    const page = await station.start();
    return await page.evaluate(async (count) => {
      const call = (callId: string) =>
        new Promise((resolve) => {
          const reply = `workerReply::getDocumentsDirectory${callId}`;
          window.quorvex.getFromMain(reply, (answer) => {
            window.quorvex.removeAllListeners(reply);
            resolve(answer);
          });
          window.quorvex.sendToMain('workerCall', { functionName: 'getDocumentsDirectory', callId });
        });
      // The first calls are not measured, because the worker may still be starting.
      for (let warming = 0; warming < 50; warming++) await call(`warm${warming}`);
      const times: number[] = [];
      for (let at = 0; at < count; at++) {
        const begun = performance.now();
        await call(`bench${at}`);
        times.push(performance.now() - begun);
      }
      return times;
    }, CALLS);
  } finally {
    await station.end();
  }
}

function show(name: string, times: readonly number[], wanted: string): void {
  const sorted = times.toSorted((one, other) => one - other);
  const cells = [0.5, 0.95].map((share) =>
    sorted[Math.floor(sorted.length * share)]!.toFixed(1).padStart(10),
  );
  console.log(`${name.padEnd(34)}${cells.join('')}${wanted.padStart(14)}`);
}

console.log(
  `${'milliseconds'.padEnd(34)}${'middle'.padStart(10)}${'95 %'.padStart(10)}${'wanted'.padStart(14)}`,
);
show('page, worker and back', await measureCalls(), 'a few');
const display = await startDisplay(`${SCREEN.width}x${SCREEN.height}`);
try {
  const starts = await measureStarts(display);
  show('start until the first picture', starts.first, '2000');
  show('start until the main window', starts.window, '700');
  show('processor time of a start', starts.processor, '');
  const { own, files } = await measureMemory(display);
  console.log(`\nmemory at rest, two mail accounts: ${own.toFixed(0)} MB (300 wanted)`);
  console.log(`program files in memory besides: ${files.toFixed(0)} MB`);
} finally {
  await display.stop();
}
