import { type Section, SECTION } from '../../constants/sections';
import { changeDatabase, queryDatabase } from './database';

/** Section shown in errors about a setting. Settings that are not listed belong to the mail section. */
const SECTIONS: Readonly<Record<string, Section>> = {
  sign: SECTION.documents,
  ldapAddressBook: SECTION.contacts,
  localAddressBook: SECTION.contacts,
  contactsColumnsSettings: SECTION.contacts,
  contactsWidthRightPanel: SECTION.contacts,
  dssConnection: SECTION.settings,
  columnWidths: SECTION.settings,
};
const sectionOf = (name: string): Section => SECTIONS[name] ?? SECTION.mail;

const SAVE = 'INSERT OR REPLACE INTO user_params (name, value) VALUES (?, ?)';

export async function saveUserParam(name: string, value: string): Promise<true> {
  await changeDatabase([{ query: SAVE, values: [name, value] }], {
    service: sectionOf(name),
    operation: 'Сохранение в базу данных',
  });
  return true;
}

/** Returns undefined if the setting was never stored. */
export async function loadUserParam(name: string): Promise<string | undefined> {
  const [row] = await queryDatabase<{ value: string }>(
    'SELECT value FROM user_params WHERE name = ?',
    [name],
    {
      service: sectionOf(name),
      operation: 'Получение из базы данных',
    },
  );
  return row?.value;
}

/** Stores the tab that is shown at startup. Errors only go to the journal, because this setting is not important. */
export async function saveHomeTabToDb(value: string): Promise<void> {
  await changeDatabase([{ query: SAVE, values: ['home_tab', value] }]).catch(() => {});
}
