/*
 * Reads the journal settings and saves them in row 1 of `journal_params`, the row that the seeds
 * create.
 */
import { SECTION } from '../../../constants/sections';
import type { JournalSettings } from '../../../types/journal';
import { asErrorMsg } from '../../failure';
import type { Store } from '../Store';

export const getJournalSettings = (store: Store): JournalSettings[] =>
  store.executeQuery<JournalSettings>('SELECT maxsize, level FROM journal_params');

export function changeJournalSettings(store: Store, { maxsize, level }: Partial<JournalSettings>): void {
  try {
    // Replaces the whole row, so an omitted field does not keep its old value: `{ level: 'info' }`
    // alone writes null as `maxsize`. Zero and empty text become null too.
    store.run(
      'INSERT OR REPLACE INTO journal_params (rowid, maxsize, level) VALUES (1, ?, ?)',
      maxsize || null,
      level || null,
    );
  } catch (error) {
    throw asErrorMsg(error, 'changeJournalSettings', {
      title: 'Не удалось сохранить настройки журнала',
      service: SECTION.program,
      operation: 'Сохранение в базу данных',
    });
  }
}
