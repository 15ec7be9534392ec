import { utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { waitFor, type Workstation } from './workstation';

const SECTIONS = ['Почта', 'Контакты', 'Сертификаты', 'Документы', 'Настройки'];

/** In the text of every error: a page that took it for its own would change its title. */
export const MARKUP = '<img src=x onerror="document.title=1"><b>Договор</b>';

/** One entry for each minute from the first of December on; every tenth one is an error. */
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

/** Gives the program a journal of this length, after the lines that each process writes at its start. */
export async function replaceJournal(station: Workstation, count: number): Promise<void> {
  await waitFor(() => station.journal().length >= 3, 'the lines of the start');
  const journal = join(station.data, 'logs', 'quorvex_zode.7.log');
  writeFileSync(journal, journalOf(count));
  // It stays the one that was changed last, whatever the program still writes into the next.
  utimesSync(journal, new Date(), new Date(Date.now() + 600_000));
}
