/*
 * Prints with a real headless browser and follows its process by pid, first through a close that
 * overlaps a new printout, then through a sudden death during printing.
 */
import { mkdtempSync, readlinkSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { findBrowser } from './browser/findBrowser';
import { PdfPrinter } from './PdfPrinter';

it('leaves no browser behind that has begun while the last one was on its way out', async () => {
  const profileFolder = mkdtempSync(join(tmpdir(), 'printing-'));
  const printer = new PdfPrinter(
    { program: findBrowser(), profileFolder, windowClass: 'test', display: 'headless' },
    () => Promise.resolve(undefined),
  );
  await printer.print({ html: '<p>1</p>' });
  // `close` gives up its browser before it first waits, so the next printout starts a new one.
  const closing = printer.close();
  await printer.print({ html: '<p>2</p>' });
  await closing;
  // The lock is a link to host name and pid. Host names may contain hyphens, so only the last part
  // counts: `my-host-4711` gives 4711.
  const browserId = () => Number(readlinkSync(join(profileFolder, 'SingletonLock')).split('-').at(-1));
  const pid = browserId();
  await printer.close();
  expect(() => process.kill(pid, 0)).toThrow('ESRCH');

  // If the browser dies while printing, the error message is meant for the user.
  await printer.print({ html: '<p>3</p>' });
  const lost = printer.print({ html: Array.from({ length: 500 }, () => '<p>4</p>') });
  process.kill(browserId(), 'SIGKILL');
  await expect(lost).rejects.toThrow(/^Подготовка к печати прервалась/);
  rmSync(profileFolder, { recursive: true, force: true, maxRetries: 5 });
});
