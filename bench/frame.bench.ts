/**
 * What the frame itself costs: the time from the start command to the first picture of the preloader, and a call of the
 * page to the backend worker and back.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { startDisplay, type TestDisplay } from '../platform/shell/testing/startDisplay';
import { waitFor, Workstation } from '../test/flows/workstation';

const STARTS = 5;
const CALLS = 2000;
const SCREEN = { width: 1600, height: 1000 };

/** Milliseconds from each start until the middle of the screen, where the preloader stands, is painted. */
async function measureStarts(display: TestDisplay): Promise<number[]> {
  const times: number[] = [];
  const station = new Workstation(display.env);
  const isPainted = async () => (await display.colorAt(SCREEN.width / 2, SCREEN.height / 2)) !== 0;
  try {
    // The first start makes the data folder and warms the machine up.
    for (let start = 0; start <= STARTS; start++) {
      const begun = performance.now();
      const program = spawn('npm', ['start'], { env: station.env, stdio: 'ignore', detached: true });
      while (!(await isPainted())) await new Promise((resolve) => setTimeout(resolve, 5));
      if (start > 0) times.push(performance.now() - begun);
      await waitFor(() => station.processes().length > 5, 'the whole program');
      await new Promise((resolve) => setTimeout(resolve, 2000));
      process.kill(-program.pid!, 'SIGTERM');
      await once(program, 'exit');
      await station.hasEnded();
    }
  } finally {
    await station.end();
  }
  return times;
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
      // The worker may still be starting.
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
  show('start until the first picture', await measureStarts(display), '2000');
} finally {
  await display.stop();
}
