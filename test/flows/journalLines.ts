import { utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { waitFor, type Workstation } from './workstation';

const SECTIONS = ['Почта', 'Контакты', 'Сертификаты', 'Документы', 'Настройки'];

/** Part of each error's text. The title of the page changes if it renders this as HTML. */
export const MARKUP = '<img src=x onerror="document.title=1"><b>Договор</b>';

/** Returns a journal entry. There is one for each minute from 1 December 2026, and every tenth is an error. */
export function journalLine(number: number): string {
  const time = new Date(Date.UTC(2026, 11, 1, 0, number)).toISOString().slice(0, 19).replace('T', ' ');
  const isError = number % 10 === 0;
  return `${JSON.stringify({
    timestamp: time,
    level: isError ? 'ERROR' : 'INFO',
    service: SECTIONS[number % SECTIONS.length],
    operation: isError ? 'Подпись' : 'Синхронизация',
    title: isError ? `Не удалось подписать файл ${number}.pdf` : `Готово ${number}`,
    text: isError ? `signFile: ${MARKUP}\t /home/sokolova/${number}.pdf` : 'run',
  })}\n`;
}

export const journalOf = (count: number): string =>
  Array.from({ length: count }, (_, number) => journalLine(number)).join('');

/** Waits until each process has logged its start, then gives the program a journal with `count` entries. */
export async function replaceJournal(station: Workstation, count: number): Promise<void> {
  await waitFor(() => station.journal().length >= 3, 'the lines of the start');
  const journal = join(station.data, 'logs', 'quorvex_zode.7.log');
  writeFileSync(journal, journalOf(count));
  // The program shows the journal file that was modified last. The time is in the future, so that this file stays the last one.
  utimesSync(journal, new Date(), new Date(Date.now() + 600_000));
}
