/*
 * Drives the journal screen of the running program through Playwright and checks what the user
 * sees, what lands in saved files and what survives a restart. The tests share one workstation and
 * one page and run in order, because several start from the state an earlier one left: printing,
 * for instance, needs the ticks made by the saving test. The main list holds 20,000 generated
 * entries, so expected texts and times follow from the entry number given to journalLine. Archives
 * open in tabs beside it, which is why the list and button helpers look at visible elements alone.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { JournalEntry } from '../../src/types/journal';
import { journalLine, journalOf, MARKUP, replaceJournal } from './journalLines';
import { callWorker } from './requests';
import { seeNotice } from './seeNotice';
import { Workstation } from './workstation';

const station = new Workstation({ hasWholeBrowser: true });
let page: Page;

/** The visible list. Hidden tabs have lists with the same name. */
const grid = (): Locator => page.getByRole('grid', { name: 'События' }).filter({ visible: true });
/**
 * Positions count from 0 in the displayed order. With the whole journal shown newest first, row n
 * holds entry 19,999 − n.
 */
const row = (place: number): Locator => grid().locator(`[data-index="${place}"]`);
/**
 * The heading is included in aria-rowcount, so 20,001 there means 20,000 entries.
 */
const rowCount = async (): Promise<number> => Number(await grid().getAttribute('aria-rowcount')) - 1;
/**
 * Playwright matches a string name by any part of it, ignoring case, and a click fails if two
 * visible buttons match.
 */
const button = (name: string): Locator => page.getByRole('button', { name }).filter({ visible: true });
/** Sets the path that the next file dialog returns. */
const choose = (path: string): void =>
  writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([path]));

/**
 * Filling replaces the previous text and leaves the focus in the field, so the Enter that follows
 * goes there. An empty text ends the search.
 */
async function search(text: string): Promise<void> {
  await page.getByLabel('Поиск', { exact: true }).fill(text);
  await page.keyboard.press('Enter');
}

beforeAll(async () => {
  page = await station.start();
  // This comes before the journal is opened, so that the first list drawn already has the
  // generated entries.
  await replaceJournal(station, 20_000);
  await button('События').click();
  await page.getByText('Перейти в журнал').click();
  await row(0).waitFor();
});
afterAll(() => station.end());

describe('the journal', () => {
  it('shows the newest of 20,000 entries first, and no gap however fast it is scrolled', async () => {
    await expect.poll(rowCount).toBe(20_000);
    expect(await row(0).textContent()).toContain('Готово 19999');
    const misplaced = await grid().evaluate(async (table) => {
      const { top, height } = table.getBoundingClientRect();
      const found: string[] = [];
      // The large step scatters the jumps over the whole list, and the remainder keeps each one
      // below the greatest scroll position.
      for (let jump = 0; jump < 100; jump++) {
        table.scrollTop = (jump * 104_729) % (table.scrollHeight - height);
        // Check the very next frame, in which the right rows must already be drawn.
        await new Promise(requestAnimationFrame);
        // These heights hit the first row just under the heading, the middle, and the last row
        // just above the lower edge.
        for (const y of [45, height / 2, height - 2]) {
          // Rows are 53 pixels high and start 40 pixels down. At scrollTop 104,729, the height 45
          // gives 104,734 / 53 = 1976.1, so row 1976 must be there.
          const expected = Math.floor((table.scrollTop + y - 40) / 53);
          const place = document.elementFromPoint(200, top + y)?.closest<HTMLElement>('[data-index]');
          // If no row is drawn at the point, the index becomes NaN, which equals no number, so a
          // gap is recorded like a wrong row.
          if (Number(place?.dataset.index) !== expected) found.push(`${jump}: ${expected}`);
        }
      }
      // Later tests look for row 0 again, so the list goes back to the top.
      table.scrollTop = 0;
      return found;
    });
    expect(misplaced).toEqual([]);
  });

  // Each case gives a column, then the text of row 0 in ascending and in descending order. Levels
  // do not follow their Russian names, or "Информация" would come first. Titles compare numbers by
  // value: character by character, 9990 would come after 19990. The date case has to stay last,
  // because it leaves the newest entry on top, as the following tests expect.
  it.each([
    ['Уровень', 'Ошибка', 'Информация'],
    ['Приложение', 'Документы', 'Сертификаты'],
    ['Операция', 'Подпись', 'Синхронизация'],
    ['Событие', 'Готово 1', 'Не удалось подписать файл 19990.pdf'],
    ['Дата и время', '2026-12-01 00:00:00', '2026-12-14 21:19:00'],
  ])('is sorted by "%s" in both directions', async (column, first, last) => {
    const heading = grid().getByRole('columnheader', { name: column });
    for (const [direction, text] of [
      ['ascending', first],
      ['descending', last],
    ]) {
      // The first click on a heading sorts upwards and the second downwards, so the two directions
      // cannot be swapped.
      await heading.getByRole('button').click();
      expect(await heading.getAttribute('aria-sort')).toBe(direction);
      // The heading must announce the direction straight away, while the rows get time to follow.
      await expect.poll(() => row(0).textContent()).toContain(text);
    }
  });

  it('shows markup in an entry as text, and copies title and text', async () => {
    // Only entry 19,990 contains this text, so row 0 is certain to be an error with markup in it.
    await search('файл 19990.pdf');
    await row(0).click();
    const panel = page.getByRole('region', { name: 'Событие' });
    expect(await panel.getByText(MARKUP).count()).toBe(1);
    expect(await panel.locator('img, b').count()).toBe(0);
    await panel.getByRole('button', { name: 'Скопировать' }).click();
    // The changed label shows that copying is over. Pasting earlier could bring up old clipboard
    // contents.
    await panel.getByRole('button', { name: 'Скопировано' }).waitFor();
    // A real paste into a temporary field shows what another program would receive, including the
    // tab inside the text.
    const field = await page.evaluateHandle(() =>
      document.body.appendChild(document.createElement('textarea')),
    );
    await field.press('Control+V');
    expect(await field.evaluate(({ value }) => value)).toBe(
      `Не удалось подписать файл 19990.pdf\nsignFile: ${MARKUP}\t /home/sokolova/19990.pdf`,
    );
    await field.evaluate((element) => element.remove());
  });

  it('is narrowed by section, level, days and text together, and let go by an empty search', async () => {
    // The previous test left its search in place, and the count of 288 below needs the whole
    // journal as a start.
    await search('');
    await expect.poll(rowCount).toBe(20_000);
    await button('Открыть фильтр').click();
    await page.getByRole('combobox', { name: 'Приложение' }).click();
    // These clicks take the two sections out of the choice: the query below names "Почта" and
    // "Документы", which nobody clicked.
    for (const name of ['Контакты', 'Сертификаты']) await page.getByRole('option', { name }).click();
    await page.keyboard.press('Escape');
    await page.getByRole('combobox', { name: 'Уровень' }).click();
    await page.getByRole('option', { name: 'Ошибка' }).click();
    // The titles are written "Не удалось", so this also checks that case is ignored.
    await page.getByLabel('Содержит текст').fill('НЕ УДАЛОСЬ');
    const lastDay = page.getByRole('group', { name: 'Конец' }).getByRole('spinbutton').first();
    await lastDay.click();
    // The entries end on 14 December, so day 20 is refused with a message that names the possible
    // days.
    await page.keyboard.type('20');
    await button('Поиск').click();
    await page.getByText('Укажите дни с 01.12.2026 по 14.12.2026').waitFor();
    await lastDay.click();
    await page.keyboard.type('02');
    await button('Поиск').click();
    // Every tenth minute has an error, always in the section "Почта". So there are 288 in two days.
    await expect.poll(rowCount).toBe(288);
    // The newest match is entry 2870, the last tenth minute of 2 December, which shows that the
    // final day counts in full.
    expect(await row(0).textContent()).toContain('2026-12-02 23:50:00');
    expect(await page.getByLabel('Поиск', { exact: true }).inputValue()).toBe(
      'НЕ УДАЛОСЬ в Почта, Документы, c 01.12.2026 по 02.12.2026',
    );
    // The field now shows a summary of the filters. Enter must apply those filters again, not look
    // for the words of the summary.
    await page.getByLabel('Поиск', { exact: true }).press('Enter');
    expect(await rowCount()).toBe(288);
    await button('Удалить запрос').click();
    await expect.poll(rowCount).toBe(20_000);
    await search('ничего такого');
    await page.getByText('По вашему запросу ничего не найдено').waitFor();
    await search('');
    await expect.poll(rowCount).toBe(20_000);
  });

  it('saves the ticked entries in the order of the file, or the selected one alone', async () => {
    const target = join(station.home, 'выбранное.log');
    // Reading throws until the file exists. The poll treats that as a failed attempt and tries
    // again.
    const saved = () => readFileSync(target, 'utf8');
    choose(target);
    // Row 2 is selected without a tick, and it is entry 19,999 − 2 = 19,997.
    await row(2).click();
    await button('Сохранить').click();
    await expect.poll(saved).toBe(journalLine(19_997));
    // One tick on row 1 and a Shift click on row 3 tick rows 1 to 3, which are entries 19,998 to
    // 19,996. Ticks take precedence over the selected row, and the file has the oldest entry
    // first.
    await row(1).getByRole('checkbox').click();
    await row(3)
      .getByRole('checkbox')
      .click({ modifiers: ['Shift'] });
    await button('Сохранить').click();
    await expect.poll(saved).toBe([19_996, 19_997, 19_998].map(journalLine).join(''));
  });

  it('prints the ticked entries in the order of the list', async () => {
    // The ticks come from the previous test. Forgetting what was opened before makes the first
    // opened file the new preview.
    station.forgetOpened();
    await button('Распечатать').click();
    await expect.poll(() => station.opened()[0]).toMatch(/printPreview\.pdf$/);
    const text = execFileSync('pdftotext', ['-layout', station.opened()[0]!, '-'], { encoding: 'utf8' });
    // Each title follows the label "Событие" on paper. The newest comes first, the reverse of the
    // saved file.
    expect(text.match(/(?<=Событие ).*/g)).toEqual(['Готово 19998', 'Готово 19997', 'Готово 19996']);
  });

  it('is used by keyboard alone', async () => {
    await grid().focus();
    // End leads to row 19,999, which is entry 0. Two steps up end at row 19,997, which is entry 2
    // with the time 00:02.
    for (const key of ['End', 'ArrowUp', 'Space', 'Shift+ArrowUp']) await page.keyboard.press(key);
    await expect.poll(() => grid().locator('[aria-selected=true]').count()).toBe(2);
    expect(await grid().locator('[aria-current=true]').textContent()).toContain('2026-12-01 00:02:00');
    // The focus stays on the list itself, and this attribute tells a screen reader which row is
    // active.
    const active = await grid().getAttribute('aria-activedescendant');
    expect(await page.locator(`[id="${active}"]`).getAttribute('data-index')).toBe('19997');
    await grid().getByRole('button', { name: 'Уровень' }).focus();
    await page.keyboard.press('Alt+ArrowRight');
    // After the key press the last column must still end where the list does. clientWidth leaves
    // out the scroll bar.
    const unused = await grid().evaluate((list) => {
      const last = [...list.querySelectorAll('[role=columnheader]')].at(-1)!;
      return list.getBoundingClientRect().left + list.clientWidth - last.getBoundingClientRect().right;
    });
    expect(Math.round(unused)).toBe(0);
  });
});

describe('an archive', () => {
  // Goes back to the main journal first, because the tab of an archive has no "Ещё" button. The
  // dialog path must be set before the menu item asks for it.
  async function openArchive(name: string, contents: string): Promise<void> {
    const archive = join(station.home, name);
    writeFileSync(archive, contents);
    choose(archive);
    await page.getByRole('tab', { name: 'Журнал событий' }).click();
    await button('Ещё').click();
    await page.getByRole('menuitem', { name: 'Загрузить архив' }).click();
    await page.getByRole('heading', { name }).waitFor();
  }

  it('of 100,000 entries shows its newest before the rest is there, in a tab with ticks of its own', async () => {
    await openArchive('Журнал за декабрь.log', journalOf(100_000));
    const { timestamp } = JSON.parse(journalLine(99_999)) as JournalEntry;
    // The loop runs inside the page, frame by frame, because separate calls from the test could
    // miss the short time in which only part of the archive is there.
    const countAtFirst = await page.evaluate(async (newest) => {
      for (;;) {
        const list = [...document.querySelectorAll('[role=grid]')].find((one) => one.checkVisibility());
        const first = list?.querySelector('[data-index="0"]');
        if (first?.textContent.includes(newest)) return Number(list!.ariaRowCount);
        await new Promise(requestAnimationFrame);
      }
    }, timestamp!);
    expect(countAtFirst).toBeLessThan(100_000);
    await expect.poll(rowCount).toBe(100_000);
    expect(await grid().locator('[aria-selected=true]').count()).toBe(0);
    expect(await button('Ещё').count()).toBe(0);
  });

  it('from before a clock was set back can be narrowed', async () => {
    // Entry 5000, from 4 December, stands before entries from 1 December, so the first line of the
    // file is not the oldest. Only entry 2 has the title searched for.
    await openArchive('clock.log', `${journalLine(5000)}${journalOf(3)}`);
    await button('Открыть фильтр').click();
    await page.getByLabel('Содержит текст').fill('Готово 2');
    await button('Поиск').click();
    await expect.poll(rowCount).toBe(1);
  });

  it('that is damaged shows what stands before the damage, and the failure', async () => {
    // The last line breaks off inside a string, so it is not valid JSON, while the three lines
    // before it are whole.
    await openArchive('damaged.txt', `${journalOf(3)}{"title":"tor`);
    await expect.poll(rowCount).toBe(3);
    await seeNotice(page, 'Ошибка чтения журнала');
  });

  it('with a text of a megabyte is read without waiting', async () => {
    // The 13 characters repeated 80,000 times make 1,040,000. The entry has no time, section or
    // operation and must be listed all the same.
    const long = { level: 'ERROR', title: 'Разбор письма', text: 'слово и дело '.repeat(80_000) };
    await openArchive('long.log', `${JSON.stringify(long)}\n${journalOf(1)}`);
    await expect.poll(rowCount).toBe(2);
    await row(1).click();
    await page.getByRole('region', { name: 'Событие' }).getByText('слово и дело').first().waitFor();
    // Choosing the short entry afterwards shows that the long text does not block the panel.
    await row(0).click();
    await page.getByText('signFile:').waitFor();
  });
});

it('the size and level of the journal are checked, stored and kept, and hold for every process', async () => {
  await page.getByRole('tab', { name: 'Журнал событий' }).click();
  await button('Параметры журнала').click();
  // A function, because the restart below replaces the page and a stored locator would still
  // belong to the old one.
  const size = (): Locator => page.getByLabel('Максимальный размер журнала:');
  const error = page.getByRole('alert').filter({ visible: true });
  for (const [text, message] of [
    ['', 'Укажите размер журнала'],
    ['-1', 'Минимальное значение — 64КБ'],
    ['63', 'Минимальное значение — 64КБ'],
    ['5121', 'Максимальное значение — 5120 КБ'],
    ['64.5', 'Недопустимое значение'],
  ] as const) {
    await size().fill(text);
    // The message is awaited after the field loses the focus. The limits themselves are allowed:
    // 63 and 5121 fail, and 5120 is saved below.
    await size().blur();
    await expect.poll(() => error.textContent()).toBe(message);
  }
  await size().fill('5120');
  await size().press('Enter');
  await button('Сохранить').waitFor({ state: 'detached' });
  // The new page must be stored in the shared variable, since the rest of this test and the next
  // one use it.
  page = await station.restart();
  await button('События').click();
  await page.getByText('Перейти в журнал').click();
  await button('Параметры журнала').click();
  await expect.poll(() => size().inputValue()).toBe('5120');

  await page.getByRole('combobox', { name: 'Уровни логирования' }).click();
  await page.getByRole('option', { name: 'Ошибка' }).click();
  await button('Сохранить').click();
  await button('Сохранить').waitFor({ state: 'detached' });
  // Counted after the form has closed. With errors alone being logged, a successful request in the
  // worker process must add no line.
  const lines = station.journal().length;
  const certificateRequests = { '2_5_4_3': 'Анна' };
  await callWorker(page, 'certificateRequest', {
    certificateRequests,
    CRKeyParametres: { digitalSignature: true },
    selfSigned: true,
  });
  expect(station.journal()).toHaveLength(lines);
});

it('a switch of the whole workstation is stored, and the facts of the system are saved', async () => {
  mkdirSync(join(station.home, 'для поддержки'));
  const target = join(station.home, 'для поддержки', 'system-info.txt');
  choose(target);
  await button('Меню').click();
  await page.getByRole('button', { name: 'О программе' }).click();
  await button('Сведения о системе').click();
  await button('Сохранить в файл').click();
  // The pattern covers the whole file: four facts, separated by CRLF, with no line break at the
  // end.
  await expect
    .poll(() => readFileSync(target, 'utf8'))
    .toMatch(/^Архитектура - \w+;\r\nТип - \w+;\r\nПлатформа - linux;\r\nТип ОС - Linux;$/);
  await button('Дополнительные настройки').click();
  const option = page.getByRole('checkbox', { name: /для почтовых соединений/ });
  await option.click();
  // Closing the section and waiting until the checkbox is gone means that the state read next
  // comes from a newly built one.
  await button('Дополнительные настройки').click();
  await option.waitFor({ state: 'detached' });
  await button('Дополнительные настройки').click();
  await expect.poll(() => option.isChecked()).toBe(true);
});
