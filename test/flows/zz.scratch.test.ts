/*
 * Walks one browser page through the life of a CardDAV account against a real Radicale server:
 * wrong password, corrected password, then a contact created, edited and deleted, and finally
 * another contact saved with the server stopped. The steps share the page and the account, so each
 * relies on the state left by those before it. Nothing is asserted; a step fails only when its
 * element doesn't turn up in time, and the results are left as screenshots and console output.
 */
import { it, expect } from 'vitest';
import { PASSWORD, startRadicale, USER } from '../../src/backend/contacts/cardDav/radicale.fixture';
import { callWorker } from './requests';
import { Workstation } from './workstation';

it('scratch', { timeout: 300_000 }, async () => {
  const station = new Workstation();
  const server = await startRadicale();
  let page = await station.start();
  // A missing element fails its step after six seconds instead of using up the five minutes of the
  // whole test.
  page.setDefaultTimeout(6000);
  page.on('pageerror', (e) => console.log('PAGEERROR', e.message.slice(0, 800)));
  let n = 0;
  // The counter rises with each shot, so the files are w0.png, w1.png and so on, in step order.
  const shot = () => page.screenshot({ path: `/tmp/w${n++}.png` });
  // Without exact, "Имя" would also match "Имя пользователя", since names match by substring.
  const field = (name: string) => page.getByRole('textbox', { name, exact: true });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  try {
    await page.setViewportSize({ width: 1366, height: 768 });
    await button('Меню').click();
    await page.getByText('Контакты', { exact: true }).click();
    await button('Контакты').first().click();
    await page.getByText('Добавить учетную запись CardDav').click();
    await field('Название').fill('Мой телефон');
    await field('Адрес сервера').fill(server.url);
    await field('Имя пользователя').fill(USER);
    await field('Пароль').fill('неверный');
    await button('Сохранить').click();
    await page.waitForTimeout(1500);
    await shot(); // wrong password told
    console.log(station.journal().slice(-4));
    await page.waitForTimeout(5500);
    await button('Контакты').first().click();
    await button('Настройки: Мой телефон').click();
    await page.waitForTimeout(300);
    await shot();
    await button('Редактировать').last().click();
    await page.waitForTimeout(300);
    await shot();
    await field('Пароль').fill(PASSWORD);
    await button('Сохранить').click();
    await page.waitForTimeout(500);
    await button('Контакты').first().click();
    // The anchor allows text after the account name but keeps out "Настройки: Мой телефон".
    await page.getByRole('button', { name: /^Мой телефон/ }).click();
    await page.waitForTimeout(300);
    await shot();
    await button('Новый контакт').last().click();
    await field('Фамилия').fill('Телефонный');
    await field('E-mail').fill('tel@example.ru');
    await button('Сохранить').click();
    await page.getByRole('row').filter({ hasText: 'Телефонный' }).click();
    await page.waitForTimeout(300);
    await shot();
    await button('Редактировать').click();
    await field('Имя').fill('Пётр');
    await button('Сохранить').click();
    // This text matches only once the row shows the new first name, so the click also waits for
    // the edit.
    await page.getByRole('row').filter({ hasText: 'Телефонный Пётр' }).click();
    console.log(JSON.stringify(await callWorker(page, 'getCardDavContacts')).slice(0, 600));
    await button('Удалить').click();
    await button('Корзина').click();
    await page.getByRole('row').filter({ hasText: 'Телефонный Пётр' }).click();
    await button('Удалить навсегда').click();
    await page.waitForTimeout(300);
    await shot();
    await button('Удалить').last().click();
    // Waiting for the empty bin keeps the next read from running before the deletion shows.
    await page.getByText('Корзина пуста').waitFor();
    console.log(JSON.stringify(await callWorker(page, 'getCardDavContacts')));
    // The server has gone.
    await server.stop();
    await button('Мой телефон').first().click();
    await page.keyboard.press('Escape');
    await button('Мой телефон').last().click();
    await button('Новый контакт').last().click();
    await field('Фамилия').fill('Телефонный');
    await button('Сохранить').click();
    await page.waitForTimeout(2000);
    await shot();
  } catch (e) {
    // Taken before the cleanup below, while the page still shows the failed step.
    await page.screenshot({ path: '/tmp/fail.png' });
    throw e;
  } finally {
    await server.stop();
    await station.end();
  }
});
