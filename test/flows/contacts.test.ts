/*
 * Takes a single contact through one long test: it is created in a nested group, edited, deleted,
 * merged with its copy, restored from the bin and finally used as the recipient of an encrypted
 * file. Every step builds on the state the previous ones left, so none can be moved or run alone.
 * The workstation is new for each test, while the page is replaced in the middle by a restart. The
 * locators are therefore functions that look up `page` when they are called.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { getOwnCertificate } from './ownCertificate';
import { waitFor, Workstation } from './workstation';

let station: Workstation;
let folder: string;
let page: Page;
beforeEach(() => {
  station = new Workstation();
  // Only the path is set here; the test creates the folder itself.
  folder = join(station.home, 'Обмен');
});
afterEach(() => station.end());

/**
 * Without `exact`, a name also matches as part of a longer one: `Создать` would find `Создать
 * группу` or `Создать и импортировать`.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const item = (name: string) => page.getByRole('menuitem', { name });
const drawer = () => page.getByRole('navigation', { name: 'Разделы' });
/**
 * Limited to the drawer because other parts of the window use the same labels: `Контакты` is also
 * a tab, and `Новый контакт` also a button beside the list.
 */
const entry = (name: string) => drawer().getByRole('button', { name, exact: true });
/**
 * Contacts show the surname first and certificates the first name, so this does not match the row
 * of the certificate `Марина Ковалёва`.
 */
const person = () => page.getByRole('row').filter({ hasText: 'Ковалёва Марина' });

async function openContacts(): Promise<void> {
  await button('Меню').click();
  await page.getByText('Контакты', { exact: true }).click();
}

async function addGroup(name: string, inside?: string): Promise<void> {
  if (inside) {
    // Hovering brings up the entry's own `Ещё` button, and the visibility filter then picks it
    // from those of the other entries. A group at the top level is made from the menu of `Новый
    // контакт` instead.
    await entry(inside).hover();
    await drawer().getByRole('button', { name: 'Ещё' }).filter({ visible: true }).click();
  } else await entry('Новый контакт').click();
  await item('Создать группу').click();
  await field('Название группы').fill(name);
  await button('Создать').click();
}

it('keeps a contact through all that is done to it, and opens what was encrypted for it', async () => {
  mkdirSync(folder);
  page = await station.start();
  await getOwnCertificate(station, page, 'Марина Ковалёва');
  await openContacts();
  await addGroup('Поставщики');
  await addGroup('Балтика', 'Поставщики');
  await entry('Балтика').click();

  await button('Новый контакт').last().click();
  await field('Фамилия').fill('Ковалёва');
  await field('Имя').fill('Марина');
  await field('E-mail').fill('kovaleva@baltbereg.ru');
  await button('Добавить сертификат').click();
  await item('Из раздела Сертификаты').click();
  await page.getByRole('row').filter({ hasText: 'Марина Ковалёва' }).click();
  await page.keyboard.press('Escape');
  await button('Сохранить').click();

  // Find the contact from outside its group and edit it. It is deleted while the form is open, but saving restores it.
  await entry('Контакты').click();
  // Lower case, the first name first and a surname cut short: the search must find the contact
  // although its row reads `Ковалёва Марина`.
  await page.getByRole('combobox', { name: 'Поиск' }).fill('марина ков');
  await page.keyboard.press('Enter');
  await person().click();
  await button('Редактировать').click();
  await field('Должность').fill('Начальник отдела');
  await page.getByRole('tab', { name: 'Контакты' }).click();
  await button('Ещё').last().click();
  await item('Удалить').click();
  // The deletion must be complete before the form is saved. Otherwise the save could come first,
  // and nothing would show that it brings the contact back.
  await person().waitFor({ state: 'detached' });
  await page.getByRole('tab', { name: 'Марина' }).click();
  await button('Сохранить').click();
  await person().getByText('Начальник отдела').waitFor();

  // Export the contact and import it into another address book, so that it exists twice.
  writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([join(folder, 'Ковалёва.vcf')]));
  // The dialog's answer is written once and serves twice: the export writes to this path, and
  // `Выбрать файл` reads the same file.
  await person().click();
  await button('Экспортировать').click();
  await entry('Новый контакт').click();
  await item('Импортировать vCard').click();
  await button('Выбрать файл').click();
  await button('Создать адресную книгу').click();
  await field('Название адресной книги').fill('Работа');
  await button('Создать и импортировать').click();
  await button('Объединить').click();
  await page.getByText('Найдено 2 контакта kovaleva@baltbereg.ru:').waitFor();
  // The 1 counts the set of duplicates, not the contacts: two contacts share one address.
  await button('Объединить все(1)').click();
  await page.getByText('Объединено 2 контакта с почтой kovaleva@baltbereg.ru:').waitFor();
  // Not by role, because the close button of a notice has the same name.
  await page.getByText('Закрыть', { exact: true }).click();
  await entry('Все контакты').click();
  // Polls because the list may still be changing. Two rows would mean that the copy survived the
  // merge.
  await expect.poll(() => person().count()).toBe(1);

  await button('Ещё').last().click();
  await item('Удалить').click();
  await person().waitFor({ state: 'detached' });
  await entry('Корзина').click();
  await person().click();
  await button('Восстановить').click();
  // Leaving the bin is the sign that the restoring is done, so the restart cannot overtake it.
  await person().waitFor({ state: 'detached' });

  // The old page ends with the process. What is found from here on, the group and the job title
  // included, must have been stored.
  page = await station.restart();
  await openContacts();
  await button('Поставщики: развернуть').click();
  await entry('Балтика').click();
  await person().getByText('Начальник отдела').waitFor();

  const file = join(folder, 'Договор.txt');
  writeFileSync(file, 'Договор № 1');
  station.launch([file]);
  await page.getByRole('switch', { name: 'Зашифровать' }).click();
  await page.getByPlaceholder('Выбрать сертификаты').last().click();
  await page.getByText('Показать все сертификаты').click();
  await page.getByRole('tab', { name: 'Контакты' }).last().click();
  await field('Поиск').fill('ковал');
  // A row for the same contact may also be in a tab behind this one, so only the visible one is
  // taken.
  await person().filter({ visible: true }).click();
  await page.keyboard.press('Escape');
  // The search in the field itself finds the contact, too.
  await button('Удалить сертификат').click();
  await page.getByPlaceholder('Выбрать сертификаты').last().fill('ковал');
  await page.getByRole('option').filter({ hasText: 'Ковалёва Марина' }).click();
  // The card shown on hover opens the contact. When its tab is closed, the card must appear below the name again.
  const chip = page.getByText('Марина Ковалёва', { exact: true }).filter({ visible: true }).first();
  await chip.hover();
  await button('О контакте').click();
  await field('Фамилия').waitFor();
  await page.keyboard.press('Control+W');
  // Moves the pointer off the name. If it stayed there, the next `hover` would not enter the
  // element anew and no card would open.
  await page.mouse.move(0, 0);
  // The previous card fades out first.
  await page.getByText('О контакте', { exact: true }).waitFor({ state: 'detached' });
  await chip.hover();
  await button('О контакте').waitFor();
  // Vertical positions grow downwards, so a greater `y` means that the card is lower than the
  // name.
  expect((await button('О контакте').boundingBox())!.y).toBeGreaterThan((await chip.boundingBox())!.y);
  await button('Выполнить').click();
  await page.getByRole('heading', { name: 'Операция выполнена успешно' }).waitFor();

  station.launch([`${file}.enc`]);
  await page.getByRole('row').filter({ hasText: 'Договор.txt.enc' }).last().dblclick();
  const opened = await waitFor(() => station.opened()[0], 'the opened document');
  // Rules out the original file, which holds the same text and would satisfy the next check
  // without any decryption.
  expect(opened).not.toBe(file);
  expect(readFileSync(opened, 'utf8')).toBe('Договор № 1');
});
