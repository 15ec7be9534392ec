/*
 * Runs one installation through the handling of documents: files handed over by the system, the
 * archive folder, deletion and mail attachments. The tests change files and database rows directly
 * on disk, as other programs would, and then check that the window follows. The contents of the
 * archive carry over from test to test, so the expected names depend on everything done before.
 * Two tests also end the program and start it again on the same data, which replaces `page`.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import Sqlite from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { dropFiles } from './dropFiles';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

// All tests share one program and depend on the ones before them.
const station = new Workstation();
const archive = join(station.data, 'Documents');
const incoming = join(station.home, 'Входящие');
let page: Page;

/**
 * Creates the folders above the file as well, and overwrites a file that exists. By default the
 * content is the path, so files at different paths differ in content.
 */
const aFile = (path: string, content = path) => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
};
/**
 * Takes only visible controls, because several tabs can contain one of the same name, and
 * Playwright refuses to click when a locator matches more than one element.
 */
const press = (name: string, role: 'button' | 'menuitem' | 'checkbox' = 'button') =>
  page.getByRole(role, { name, exact: true }).filter({ visible: true }).click();
const row = (name: string) =>
  page.getByRole('row').filter({ has: page.getByText(name, { exact: true }), visible: true });
const tick = (name: string) => row(name).getByRole('checkbox').click();
/**
 * Takes the first match, since several tabs can have the same name, as after the second launch in
 * the first test.
 */
const show = (tab: string) => page.getByRole('tab', { name: tab }).first().click();
/** File names in the visible list, from top to bottom. */
const names = () => page.locator('main .name').filter({ visible: true }).allTextContents();
const tabs = async () => (await page.getByRole('tab').allTextContents()).length;

/**
 * Changes the program's own database from outside. `change` must work synchronously, because the
 * database is closed as soon as it returns.
 */
function inDatabase(change: (database: Sqlite.Database) => void): void {
  const database = new Sqlite(join(station.data, 'db', 'quorvex_zode.db'));
  change(database);
  database.close();
}

beforeAll(async () => {
  for (const name of ['письмо.txt', 'письмо.txt.sig', 'папка/вложено.txt']) aFile(join(incoming, name));
  page = await station.start();
  // Needs the table and the profile to exist, so it follows the first start. `json('true')` stores
  // a JSON boolean; a plain 'true' would become a string. The first test restarts the program and
  // then finds the switch for signing on.
  inDatabase((database) =>
    database.exec(`UPDATE sign_profiles SET profile = json_set(profile, '$.operationSign', json('true'))`),
  );
  aFile(join(archive, 'акт.txt'), 'старый');
  // A link to nowhere. It must not show up in any list of names below, yet it must still be in the
  // folder after the deletions.
  symlinkSync('/nowhere', join(archive, 'ссылка.txt'));
});
afterAll(() => station.end());

it('takes files that the system hands over into tabs made ready for them, also while it starts', async () => {
  // The old process has to be gone before the next start, so that the files reach a program that
  // is just starting, and not one that is already running.
  station.process.kill('SIGTERM');
  await station.hasEnded();
  const files = ['письмо.txt', 'письмо.txt.sig', 'папка'];
  page = await station.start(files, incoming);
  await row('письмо.txt.sig').waitFor();
  await show('Подпись и шифрование');
  await row('вложено.txt').waitFor();
  // The signature went to the other tab, and the folder was replaced by the file inside it.
  await expect.poll(names).toEqual(['письмо.txt', 'вложено.txt']);
  expect(await page.getByRole('switch', { name: 'Подписать' }).isChecked()).toBe(true);

  // This time the program is already running. The files must open a second tab of the same name,
  // hence index 1, and not join the two files in the first one.
  station.launch(['письмо.txt'], incoming);
  await page.getByRole('tab', { name: 'Подпись и шифрование' }).nth(1).waitFor();
  await row('письмо.txt').waitFor();
  await expect.poll(names).toEqual(['письмо.txt']);
  // Another program changes the file before it is signed.
  aFile(join(incoming, 'письмо.txt'), 'x'.repeat(5000));
  // The window checks its files again when it gets the focus. The new size is 5000 / 1024 = 4.88
  // KB.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await row('письмо.txt').getByText('4.88 KB').waitFor();

  // Another program adds a file to the Archive, too. The panel for choosing files must show it.
  aFile(join(archive, 'свежий.txt'));
  await press('Из Архива');
  await row('свежий.txt').waitFor();
  await press('Закрыть');
  rmSync(join(archive, 'свежий.txt'));
});

it('goes on from the place of a row that was removed', async () => {
  const folder = join(incoming, 'ряд');
  for (const name of ['1.txt', '2.txt', '3.txt', '4.txt']) aFile(join(folder, name));
  // Dropping the folder adds its four files, which makes five rows. The first removal takes 2.txt
  // and the selection passes to 3.txt, which the second one takes, so 1.txt and 4.txt remain.
  await dropFiles(row('письмо.txt'), [folder]);
  await row('2.txt').click();
  for (const left of [4, 3]) {
    await press('Удалить');
    await expect.poll(names).toHaveLength(left);
  }
  expect(await names()).toEqual(['письмо.txt', '1.txt', '4.txt']);
});

it('keeps in the archive what is dropped there, and follows what others do in its folder', async () => {
  await press('Меню');
  await press('Документы');
  await row('акт.txt').waitFor();
  aFile(join(incoming, 'папка', 'акт.txt'), 'новый');
  // The dropped folder contains an акт.txt too. The archive already has one, so the new file must
  // get the name акт(1).txt and the old content must stay.
  await dropFiles(row('акт.txt'), [join(incoming, 'папка'), join(incoming, 'письмо.txt')]);
  await row('акт(1).txt').waitFor();
  expect(readFileSync(join(archive, 'акт.txt'), 'utf8')).toBe('старый');
  expect((await names()).toSorted()).toEqual(['акт(1).txt', 'акт.txt', 'вложено.txt', 'письмо.txt']);

  rmSync(join(archive, 'вложено.txt'));
  await show('Подпись и шифрование');
  await show('Документы');
  await row('вложено.txt').waitFor({ state: 'detached' });
});

it('lists thousands of files, which come in parts, and forgets them when they have gone', async () => {
  // `aria-rowcount` also counts the header row, so 4503 files are announced as 4504.
  const shown = (count: number) =>
    page.locator(`[aria-label="Архив"][aria-rowcount="${count + 1}"]`).waitFor();
  const many = Array.from({ length: 4500 }, (_, number) => join(archive, `${number}.txt`));
  for (const path of many) aFile(path);
  // The 4500 new files join the three already there. The first pass sees 4503 and deletes the new
  // ones; the second sees 3, and its deletion does nothing, because `force` ignores missing files.
  for (const left of [4503, 3]) {
    await page.evaluate(() => window.dispatchEvent(new Event('focus')));
    await shown(left);
    for (const path of many) rmSync(path, { force: true });
  }
  expect((await names()).toSorted()).toEqual(['акт(1).txt', 'акт.txt', 'письмо.txt']);
});

it('deletes what was ticked when it asked, and tells what could not be deleted', async () => {
  await tick('акт.txt');
  await tick('письмо.txt');
  await press('Удалить');
  await page.getByText('удалить выбранные документы с вашего компьютера').waitFor();
  await page.getByText('Документов: 2').waitFor();
  // The file vanishes while the question is open. Its deletion then fails and is reported, but
  // акт.txt must be deleted all the same.
  rmSync(join(archive, 'письмо.txt'));
  await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click();
  await page.locator('[aria-label="Архив"]:focus').waitFor();
  await seeNotice(page, 'Не удалось удалить файл');
  await row('письмо.txt').waitFor({ state: 'detached' });
  expect(readdirSync(archive)).toEqual(['акт(1).txt', 'ссылка.txt']);

  await press('Удалить');
  await page.getByText('удалить акт(1).txt с вашего компьютера').waitFor();
  await press('Отмена');
  expect(await names()).toEqual(['акт(1).txt']);

  await press('Удалить');
  // The user agreed to delete the earlier content. As the file has been rewritten since the
  // question appeared, it must be kept.
  writeFileSync(join(archive, 'акт(1).txt'), 'Новый акт');
  await page.getByRole('dialog').getByRole('button', { name: 'Удалить' }).click();
  await seeNotice(page, 'Файл изменился с тех пор');
  expect(readFileSync(join(archive, 'акт(1).txt'), 'utf8')).toBe('Новый акт');
});

it('hands over copies of attachments, and none of a letter that has gone', async () => {
  inDatabase((database) => {
    database.exec(`INSERT INTO MailAccount (id, name) VALUES (1, 'Почта');
      INSERT INTO Folder (id, accountId) VALUES (1, 1);
      INSERT INTO Preview (id, folderId, subject, date) VALUES (1, 1, 'Счета за март', '2026-03-01T10:00:00.000Z')`);
    const add = database.prepare(
      'INSERT INTO Attachment (previewId, filename, contentPath) VALUES (1, ?, ?)',
    );
    // Only есть.txt gets a file below; пропал.txt has neither a file nor the source of its letter,
    // so it cannot be recovered.
    for (const name of ['есть.txt', 'пропал.txt']) add.run(name, `1/${name}`);
    // The file of this attachment is missing, but the database has the source of its letter.
    database.exec(`INSERT INTO Preview (id, folderId, subject) VALUES (3, 1, 'Договор');
      INSERT INTO Attachment (previewId, filename, contentPath, size) VALUES (3, 'потерян.txt', '3/потерян.txt', 14)`);
    // The whole letter is the attachment, without multipart. Its text has seven Cyrillic letters
    // of two bytes each in UTF-8, which gives the size 14 stored above.
    const letter =
      'MIME-Version: 1.0\r\nContent-Type: text/plain\r\nContent-Disposition: attachment; filename="потерян.txt"\r\n\r\nДоговор';
    database.prepare('INSERT INTO Message (previewId, content) VALUES (3, ?)').run(Buffer.from(letter));
  });
  const stored = join(station.data, 'Attachments', '1', 'есть.txt');
  aFile(stored, 'Счёт А');
  const opened = async () => {
    // Forgets earlier openings, so that the first entry found afterwards belongs to this press.
    station.forgetOpened();
    await press('Открыть');
    const path = await waitFor(() => station.opened()[0], 'the opened file');
    // A read-only copy is opened, because changes to a copy would be lost, and changes to the original would falsify the letter.
    expect([path === stored, statSync(path).mode & 0o777]).toEqual([false, 0o400]);
    return readFileSync(path, 'utf8');
  };
  await show('Подпись и шифрование');
  await show('Документы');
  await press('Почтовые вложения');
  await row('есть.txt').getByText('Счета за март').waitFor();
  await dropFiles(row('есть.txt'), [join(incoming, 'письмо.txt')]);
  await seeNotice(page, 'Сохранено в Архив: письмо.txt');

  await row('есть.txt').click();
  expect(await opened()).toBe('Счёт А');
  await row('потерян.txt').click();
  expect(await opened()).toBe('Договор');

  const before = await tabs();
  // The selection includes пропал.txt. Verification must report the missing file and open no tab,
  // while signing opens one with the two files that could be obtained.
  await press('Выделить все', 'checkbox');
  await press('Добавить в');
  await press('Проверка и расшифрование', 'menuitem');
  await seeNotice(page, 'Файл не найден');
  expect(await tabs()).toBe(before);
  await press('Добавить в');
  await press('Подпись и шифрование', 'menuitem');
  await page.getByRole('heading', { level: 1, name: 'Подпись и шифрование' }).waitFor();
  await expect.poll(names).toEqual(['есть.txt', 'потерян.txt']);

  // Simulates that the letter is deleted, and that another one stores its attachment under the same path.
  aFile(stored, 'Счёт Б');
  inDatabase((database) =>
    database.exec(`INSERT INTO Preview (id, folderId, subject) VALUES (2, 1, 'Другие счета');
      UPDATE Attachment SET previewId = 2 WHERE previewId = 1`),
  );
  // The tab must still give the old content, although the stored path now holds another letter's
  // file: what was handed over is a copy.
  await row('есть.txt').click();
  expect(await opened()).toBe('Счёт А');
});

it('says that the drive is away to which its user has moved it, and the program starts all the same', async () => {
  station.process.kill('SIGTERM');
  await station.hasEnded();
  // The folder must go first, because the link takes its name. This destroys the archive that the
  // other tests rely on, so the test has to stay last.
  rmSync(archive, { recursive: true });
  symlinkSync('/nowhere', archive);
  page = await station.start();
  await press('Меню');
  await press('Документы');
  await page.getByRole('navigation').getByText('Архив').click();
  await seeNotice(page, 'Не удалось открыть папку');
});
