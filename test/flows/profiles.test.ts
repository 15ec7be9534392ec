/*
 * Creates, edits, chooses and deletes signing profiles in the window, while a damaged profile lies
 * in the same table. Direct SQL plants the damage, makes the database refuse a profile and checks
 * what was stored. The steps form one story: failed saves, a successful one, a restart, and
 * deletion down to a single profile.
 */
import { mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

interface Row {
  readonly id: number;
  readonly profile: string;
}

it('keeps signing settings in profiles, whatever happens to one of them', async () => {
  const station = new Workstation();
  const document = join(station.home, 'договор.pdf');
  const folder = join(station.home, 'Подписанные');
  writeFileSync(document, '%PDF-1.4');
  // The folder dialog answers with this path when "Папка не указана" is pressed.
  writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([folder]));
  mkdirSync(folder);
  let page: Page;
  // Looks up `page` on each call, so it works on the new window after the restart.
  const press = (name: string | RegExp, role: 'button' | 'checkbox' = 'button') =>
    page.getByRole(role, { name, exact: true }).click();
  const openDocuments = async () => {
    await press('Меню');
    await press('Документы');
  };
  const title = () => page.getByRole('heading', { level: 1 }).textContent();
  /** Runs SQL on the database from outside the program. */
  const query = (sql: string) => {
    // Opened and closed for each statement, so that no connection stays open beside the program's.
    const database = new Sqlite(join(station.data, 'db', 'quorvex_zode.db'));
    try {
      const statement = database.prepare(sql);
      // Statements without result rows, such as INSERT, yield run information instead. It is only
      // cast to `Row`, so its fields must not be used.
      return (statement.reader ? statement.all() : [statement.run()]) as Row[];
    } finally {
      database.close();
    }
  };
  const rows = () => query('SELECT * FROM sign_profiles');
  try {
    page = await station.start([document]);
    // The JSON breaks off on purpose. The row takes id 2, next to the existing profile 1, so the
    // profile saved later gets 3.
    query(`INSERT INTO sign_profiles VALUES (2, '{"profileName":')`);

    await press('Профиль #1');
    await press('Добавить профиль подписи');
    await page.getByRole('textbox', { name: 'Название профиля' }).fill('Договоры');
    await press('Подпись', 'checkbox');
    await press('Путь для сохранения', 'checkbox');
    await press('Папка не указана');
    await page.getByText(folder).waitFor();
    await page.getByRole('combobox', { name: 'Стандарт подписи' }).click();
    await page.getByRole('option', { name: 'CAdES-T' }).click();
    await page.getByRole('textbox', { name: 'TSP' }).fill('http://tsp.example');
    await press('Использовать прокси-сервер', 'checkbox');
    await page.getByLabel('Пароль', { exact: true }).fill('тайное слово');

    // The form keeps its values if the folder is missing or the database rejects the profile.
    rmdirSync(folder);
    await press('Сохранить');
    await seeNotice(page, 'Папка не найдена');
    mkdirSync(folder);
    // The trigger aborts every insert into the table until it is dropped, which has to happen
    // before the third attempt to save.
    query("CREATE TRIGGER refuse BEFORE INSERT ON sign_profiles BEGIN SELECT RAISE(ABORT, 'Нет места'); END");
    await press('Сохранить');
    await seeNotice(page, 'Не удалось обработать запрос');
    query('DROP TRIGGER refuse');
    await press('Сохранить');
    await waitFor(async () => (await title()) === 'Подпись и шифрование', 'the tab that it was opened from');

    // The damaged profile is unchanged, and the password is in no file.
    const stored = rows();
    expect(stored.map(({ id }) => id)).toEqual([1, 2, 3]);
    expect(stored[1]!.profile).toBe('{"profileName":');
    expect(stored[2]!.profile).toContain('"profileName":"Договоры"');
    // Searches every file below the data folder, database included, except those under paths with
    // "browser" in them.
    const files = readdirSync(station.data, { recursive: true, withFileTypes: true })
      .filter((file) => file.isFile() && !file.parentPath.includes('browser'))
      .map((file) => readFileSync(join(file.parentPath, file.name), 'utf8'));
    expect(`${files.join('')}${station.output}`).not.toContain('тайное слово');

    // A profile that is chosen in a signing tab applies to that tab. Chosen in the documents section, it applies to all new tabs.
    await press('Профиль #1');
    await press('Договоры');
    // The chosen profile has signing ticked, so the switch shows that its settings have reached
    // this tab.
    await page.getByRole('switch', { name: 'Подписать', checked: true }).waitFor();
    await openDocuments();
    await press('Профиль #1');
    await press('Настройки: Договоры');
    await press('Редактировать');
    await page.getByRole('textbox', { name: 'Название профиля' }).fill('Счета');
    await press('Сохранить');
    await press('Профиль #1');
    await press('Счета');

    page = await station.restart();
    await openDocuments();
    // The damaged profile is reported, yet the intact ones must still be listed and usable.
    await seeNotice(page, 'Не удалось получить профили подписи');
    await press('Счета');
    await press('Настройки: Счета');
    // A profile in use cannot be deleted, so another one is chosen below before "Счета" is
    // removed.
    expect(await page.getByRole('button', { name: 'Удалить', exact: true }).isDisabled()).toBe(true);
    await press('Назад');
    await press('Профиль #1');
    await press('Профиль #1');
    const answer = page
      .getByRole('dialog', { name: 'Удаление профиля' })
      .getByRole('button', { name: 'Удалить' });
    await press('Настройки: Счета');
    await press('Удалить');
    await answer.click();
    // The dialog's answer takes effect later, so the table is polled: three rows become two, then
    // one.
    await waitFor(() => rows().length === 2, 'the profile to go');
    // The stored name cannot be read, so the label is made from the row's id.
    await press('Настройки: Повреждённый профиль #2');
    await press('Удалить');
    await answer.click();
    await waitFor(() => rows().length === 1, 'the damaged profile to go');
  } finally {
    await station.end();
  }
});
