/*
 * Presses buttons twice or holds Enter down while creating, importing, merging, installing and
 * deleting, and expects each action to take effect once. Everything happens in one test and one
 * window, with contacts first and certificates after them. Counts catch duplicates on the page,
 * and the journal, read at the end, catches second attempts that failed without a trace there.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { getOwnCertificate } from './ownCertificate';
import { Workstation } from './workstation';

const station = new Workstation();
let page: Page;
beforeAll(async () => {
  page = await station.start();
});
afterAll(() => station.end());

const button = (name: string): Locator => page.getByRole('button', { name, exact: true });
const field = (name: string): Locator => page.getByRole('textbox', { name, exact: true });
const item = (name: string): Locator => page.getByRole('menuitem', { name });
/**
 * Restricted to the visible one, so that a hidden navigation of the same name does not make the
 * locator ambiguous.
 */
const drawer = (): Locator => page.getByRole('navigation', { name: 'Разделы' }).filter({ visible: true });
const dialog = (): Locator => page.getByRole('dialog');
const failures = (): string[] =>
  station.journal().flatMap((entry) => (entry.level === 'ERROR' ? JSON.stringify(entry) : []));

async function openSection(name: string): Promise<void> {
  await button('Меню').click();
  await page.getByText(name, { exact: true }).click();
}

/**
 * Key presses without a release in between count as repeats of a held key. Fifteen of them, 30 ms
 * apart, last about half a second, so some can arrive while the first is still being handled.
 */
async function holdEnter(): Promise<void> {
  for (let press = 0; press < 15; press++) {
    await page.keyboard.down('Enter');
    await page.waitForTimeout(30);
  }
  await page.keyboard.up('Enter');
}

it('what is pressed twice or held down makes, merges and deletes once', async () => {
  await openSection('Контакты');
  // Each group is made in a different way: the first by holding Enter in the name field, the
  // second by a double click.
  for (const [name, press] of [
    ['Поставщики', holdEnter],
    ['Заказчики', () => button('Создать').dblclick()],
  ] as const) {
    await drawer().getByRole('button', { name: 'Новый контакт', exact: true }).click();
    await item('Создать группу').click();
    await field('Название группы').fill(name);
    await press();
    await dialog().waitFor({ state: 'detached' });
    await drawer().getByRole('button', { name, exact: true }).waitFor();
    expect(await drawer().getByText(name, { exact: true }).count()).toBe(1);
  }

  const folder = join(station.home, 'Обмен');
  mkdirSync(folder);
  // The cards differ in name but share one address, which makes them two contacts to merge.
  const card = (name: string) =>
    `BEGIN:VCARD\r\nVERSION:3.0\r\nN:${name};Олег\r\nFN:Олег ${name}\r\nEMAIL:orlov@example.ru\r\nEND:VCARD\r\n`;
  writeFileSync(join(folder, 'Орловы.vcf'), card('Орлов') + card('Орлов-младший'));
  // Holds the answer of the file dialog, so it must be written before "Выбрать файл" is pressed.
  writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([join(folder, 'Орловы.vcf')]));
  await drawer().getByRole('button', { name: 'Новый контакт', exact: true }).click();
  await item('Импортировать vCard').click();
  await button('Выбрать файл').click();
  await page.getByText('Орловы.vcf').waitFor();
  await button('Импортировать').dblclick();
  await button('Объединить').click();
  await page.getByText('Найдено 2 контакта orlov@example.ru:').waitFor();
  await page.getByText('Объединить', { exact: true }).last().dblclick();
  await page.getByText('Объединено 2 контакта с почтой orlov@example.ru:').waitFor();
  await page.getByText('Закрыть', { exact: true }).click();
  const people = page.getByRole('row').filter({ hasText: 'orlov@example.ru' });
  // Two contacts were imported and merged, so one row is left.
  expect(await people.count()).toBe(1);

  await drawer().getByRole('button', { name: 'Новый контакт', exact: true }).click();
  await item('Создать контакт').click();
  await field('Фамилия').fill('Зимина');
  await field('E-mail').fill('zimina@example.ru');
  await button('Сохранить').dblclick();
  const saved = page.getByRole('row').filter({ hasText: 'zimina@example.ru' });
  // Waiting on `first()` tolerates a duplicate, which the count below then reports; waiting on the
  // bare locator would fail as ambiguous.
  await saved.first().waitFor();
  expect(await saved.count()).toBe(1);

  // The menu button of a group is looked for only while the pointer is over that group.
  await drawer().getByRole('button', { name: 'Заказчики', exact: true }).hover();
  await drawer().getByRole('button', { name: 'Ещё' }).filter({ visible: true }).click();
  await item('Удалить').click();
  await dialog().getByRole('button', { name: 'Удалить' }).dblclick();
  await drawer().getByText('Заказчики', { exact: true }).waitFor({ state: 'detached' });

  await getOwnCertificate(station, page, 'Олег Орлов');
  await openSection('Сертификаты');
  await button('Ключи').click();
  await page.getByRole('row').last().click();
  await button('Установить').dblclick();
  const installed = page.getByText('Сертификат успешно установлен');
  await installed.first().waitFor();
  // Leaves time for a second success message to appear, because `count()` itself does not wait.
  await page.waitForTimeout(500);
  expect(await installed.count()).toBe(1);
  await button('Личные сертификаты').click();
  await page.getByRole('row').filter({ hasText: 'Олег Орлов' }).click();
  await button('Удалить').click();
  await dialog().getByRole('button', { name: 'Удалить' }).dblclick();
  await page.getByRole('row').filter({ hasText: 'Олег Орлов' }).waitFor({ state: 'detached' });
  // An error from the second press may be logged late, after the row has gone.
  await page.waitForTimeout(1000);
  expect(failures()).toEqual([]);
});
