/*
 * Operates the program with key presses and checks after each one that some element has the focus,
 * so a lost focus fails at the key that caused it. Helpers read the name of the focused element
 * and repeat a key until a wanted name is reached. Both tests use the certificate made during the
 * setup, and the second continues on the page the first has left.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { getOwnCertificate } from './ownCertificate';
import { Workstation } from './workstation';

const station = new Workstation();
let page: Page;
beforeAll(async () => {
  page = await station.start();
  await getOwnCertificate(station, page, 'Мария Ёлкина');
});
afterAll(() => station.end());

/** Returns the name of the focused element, as a screen reader says it. */
const focused = () =>
  page.evaluate(() => {
    const element = document.activeElement as HTMLInputElement;
    // The body is the active element when nothing has the focus. The undefined result makes press
    // fail.
    if (element === (document.body as HTMLElement)) return undefined;
    // An empty string passes through these operators, so a field without a label or text is named
    // by its placeholder in the next line.
    const name = element.ariaLabel ?? element.labels?.[0]?.textContent ?? element.textContent;
    return name || element.placeholder || element.tagName;
  });

async function press(...keys: string[]): Promise<void> {
  for (const key of keys) {
    await page.keyboard.press(key);
    await expect.poll(focused, { message: `something has the focus after ${key}` }).toBeTruthy();
  }
}

/** Presses the key until the control with this name has the focus. */
async function go(key: string, name: string): Promise<void> {
  // The name is compared before the first press, so no key is sent if the control already has the
  // focus. The limit ends the search when the focus goes round in circles.
  for (let presses = 0; (await focused()) !== name; presses++) {
    if (presses === 30) throw new Error(`${key} does not lead to "${name}"`);
    await press(key);
  }
}

it('signs a file and checks the signature by keyboard alone, and says how it went', async () => {
  const file = join(station.home, 'договор.txt');
  writeFileSync(file, 'Договор № 1');
  writeFileSync(join(station.home, 'dialog.json'), JSON.stringify([file]));
  const heard = () => page.locator('header').getByRole('status').textContent();

  await expect.poll(focused).toBe('Почта');
  await go('Shift+Tab', 'Меню');
  await press('Enter');
  await go('ArrowDown', 'Документы');
  await press('Enter');
  await press('Tab');
  await go('ArrowUp', 'Подпись и шифрование');
  await press('Enter');
  await go('Tab', 'Подписать');
  await press('Space');
  await go('Tab', 'Выбрать сертификаты');
  await press('ArrowDown', 'Enter');
  await expect.poll(focused).toBe('Мария Ёлкина');
  // Gives a tooltip time to appear. Without the pause, the count could be 0 merely because it was
  // taken too early.
  await page.waitForTimeout(600);
  expect(await page.getByRole('tooltip').count(), 'nothing covers the next line').toBe(0);
  await go('Tab', 'Загрузить с компьютера');
  await press('Enter');
  // The toolbar of the listed files is a single tab stop. The next one is the list.
  await expect.poll(focused).toBe('Выделить все');
  // The arrows, End and Home move inside the toolbar, and one Tab must then leave it.
  await press('ArrowRight', 'End', 'Home', 'Tab');
  expect(await focused()).toBe('Файлы');
  await go('Tab', 'Выполнить');
  // A paused worker keeps the button busy. Meanwhile, another Enter must not press "Отменить" beside it.
  process.kill(station.worker('Backend'), 'SIGSTOP');
  await press('Enter');
  await page.getByRole('button', { name: 'Выполнить', disabled: true }).waitFor();
  // An Enter sent too soon could be ignored and prove nothing, so the test waits before it presses
  // again.
  await page.waitForTimeout(600);
  await press('Enter');
  process.kill(station.worker('Backend'), 'SIGCONT');
  // The confirmation starts on the button that cancels, so agreeing takes a deliberate move.
  await expect.poll(focused).toBe('Отмена');
  await go('Tab', 'Подтверждаю');
  await press('Enter');
  await expect.poll(heard).toBe('Операция выполнена успешно');

  await go('Tab', 'Выделить все');
  await go('ArrowRight', 'Добавить в');
  // Right after the toolbar has changed, `keepFocus` ignores Enter, because the user may have meant the previous button.
  await page.waitForTimeout(600);
  await press('Enter');
  await go('ArrowDown', 'Проверка и расшифрование');
  await press('Enter');
  await expect.poll(heard).toBe('Подпись действительна');
  // Closing the result must return the focus to the button that led there.
  await press('Control+W');
  await expect.poll(focused).toBe('Добавить в');
});

it('leads from a panel back to what was chosen there, in the place of the button that had opened it', async () => {
  // These clicks just open the form. What is tested by keyboard begins after the checkbox.
  for (const name of [
    'Меню',
    'Документы',
    'Подпись и шифрование',
    'Профиль #1',
    'Добавить профиль подписи',
  ]) {
    await page.getByRole('button', { name, exact: true }).click();
  }
  await page.getByRole('checkbox', { name: 'Подпись', exact: true }).click();
  await go('Tab', 'Выбрать сертификат');
  await press('Enter');
  await go('Tab', 'Сертификаты');
  await press('ArrowDown', 'Space', 'Escape');
  // Once a certificate is chosen, the button that opened the panel is gone, so the focus has to
  // move to its replacement.
  await expect.poll(focused).toBe('Редактировать');
});
