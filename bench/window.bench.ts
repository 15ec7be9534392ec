/**
 * Measures the time from a click until its result is drawn, using the journal as an example of a long list. Rows should appear
 * within a second, however long the list is.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { journalOf, replaceJournal } from '../test/flows/journalLines';
import { Workstation } from '../test/flows/workstation';
import { clickAndWatch, FIRST_ROW, wholeList } from './clickAndWatch';

const CURRENT = 20_000;
const ARCHIVE = 100_000;
const TRIES = 7;

const station = new Workstation();
const times = new Map<string, number[]>();
/**
 * Appends to the samples under this name, so repeated tries and both filter words collect in one
 * row of the final table.
 */
const note = (name: string, ms: number): unknown => times.set(name, [...(times.get(name) ?? []), ms]);

/** Returns the milliseconds between frames while the list jumps from one position to another. */
const scroll = (list: Locator): Promise<number[]> =>
  list.evaluate(async (element) => {
    const frames: number[] = [];
    for (let jump = 1, last = performance.now(); jump <= 200; jump++) {
      // The remainder keeps each position inside the list while successive jumps land far apart.
      // With a scrollHeight of 500,000, jumps 4 and 5 go to 418,916 and 23,645.
      element.scrollTop = (jump * 104_729) % element.scrollHeight;
      await new Promise(requestAnimationFrame);
      const now = performance.now();
      frames.push(now - last);
      last = now;
    }
    element.scrollTop = 0;
    return frames;
  });

async function measure(page: Page): Promise<void> {
  // The journal and the archive can be open in two tabs with equally named controls, so only the
  // visible match is taken.
  const visible = (role: 'button' | 'grid' | 'columnheader' | 'menuitem', name: string): Locator =>
    page.getByRole(role, { name }).filter({ visible: true });

  async function measureList(size: number): Promise<void> {
    const event = visible('columnheader', 'Событие').getByRole('button');
    for (let turn = 0; turn < TRIES; turn++) {
      // Each click flips the order, so even turns wait for ascending and odd ones for descending.
      // This needs a column that is not yet sorted ascending at turn 0.
      const direction = turn % 2 === 0 ? 'ascending' : 'descending';
      note(`sort ${size}`, (await clickAndWatch(event, [`[aria-sort="${direction}"]`]))[0]!);
    }
    for (const frame of await scroll(visible('grid', 'События'))) note(`scroll ${size}, each picture`, frame);
    for (const word of ['подписать', 'Готово']) {
      await visible('button', 'Открыть фильтр').click();
      await page.getByLabel('Содержит текст').fill(word);
      // The expected number of rows shows that the filter has taken effect: of 20,000 lines, 2,000
      // for the first word and 14,000 for the second.
      const found = wholeList((size * (word === 'Готово' ? 7 : 1)) / 10);
      note(`filter ${size}`, (await clickAndWatch(visible('button', 'Поиск'), [found]))[0]!);
    }
  }

  for (let turn = 0; turn < TRIES; turn++) {
    await visible('button', 'События').click();
    const [first, all] = await clickAndWatch(page.getByText('Перейти в журнал'), [
      FIRST_ROW,
      wholeList(CURRENT),
    ]);
    note(`open ${CURRENT}: first rows`, first!);
    note(`open ${CURRENT}: all`, all!);
    // The last turn leaves its tab open, because the sorting, scrolling and filtering below are
    // measured in it.
    if (turn < TRIES - 1) {
      await visible('button', 'Закрыть вкладку').click();
      await page.waitForTimeout(600);
    }
  }

  const archive = join(station.home, 'archive.log');
  writeFileSync(archive, journalOf(ARCHIVE));
  for (let turn = 0; turn < TRIES; turn++) {
    writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([archive]));
    await page.getByRole('tab', { name: 'Журнал событий' }).click();
    await visible('button', 'Ещё').click();
    // The first selector skips a page that still shows the journal, whose row count is 20,001.
    // Otherwise a row of the old list would count as the archive's first.
    const [first, all] = await clickAndWatch(visible('menuitem', 'Загрузить архив'), [
      `main:not(:has([aria-rowcount="${CURRENT + 1}"])) ${FIRST_ROW}`,
      wholeList(ARCHIVE),
    ]);
    note(`open ${ARCHIVE}: first rows`, first!);
    note(`open ${ARCHIVE}: all`, all!);
    if (turn < TRIES - 1) await visible('button', 'Закрыть вкладку').click();
  }
  // The archive's tab is still in front after the last turn, so it is measured before switching
  // back to the journal.
  await measureList(ARCHIVE);
  await page.getByRole('tab', { name: 'Журнал событий' }).click();
  await measureList(CURRENT);
}

try {
  const page = await station.start();
  await replaceJournal(station, CURRENT);
  await measure(page);
  const cell = (value: string | number) => String(value).padStart(10);
  console.log(`${'milliseconds'.padEnd(34)}${cell('middle')}${cell('worst')}`);
  for (const [name, tries] of times) {
    const sorted = tries.toSorted((one, other) => one - other);
    // Takes the upper middle value: index 3 of the 7 tries for opening, index 7 of the 14 for
    // filtering.
    const [middle, worst] = [sorted[sorted.length >> 1]!, sorted.at(-1)!];
    console.log(`${name.padEnd(34)}${cell(middle.toFixed(0))}${cell(worst.toFixed(0))}`);
  }
} finally {
  // Runs after a failed measurement too, so the workstation is ended either way.
  await station.end();
}
