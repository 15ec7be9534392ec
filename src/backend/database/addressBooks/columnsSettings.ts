/*
 * Keeps the column settings of the contacts table as one JSON text under a single user parameter;
 * reading returns that text unparsed.
 */
import { SECTION } from '../../../constants/sections';
import { asErrorMsg } from '../../failure';
import { readParam, writeParam } from '../settings/userParams';
import type { Store } from '../Store';

const NAME = 'contactsColumnsSettings';

export function setContactsColumnsSettings(store: Store, settings: readonly unknown[]): void {
  // JSON.stringify runs inside the try as well, so settings it cannot serialize, such as a cycle,
  // raise the same titled error.
  try {
    writeParam(store, NAME, JSON.stringify(settings));
  } catch (error) {
    throw asErrorMsg(error, 'setContactsColumnsSettings', {
      title: 'Не удалось сохранить настройки таблицы',
      service: SECTION.contacts,
      operation: 'Сохранение настроек таблицы в БД',
    });
  }
}

/** Returns the settings as JSON text, or 0 if there are none. */
export const getContactsColumnsSettings = (store: Store): string | 0 => readParam(store, NAME, false) || 0;
