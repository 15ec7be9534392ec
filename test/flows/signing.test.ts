/*
 * Operates the window of a running program as a user would, to sign, encrypt and pass on files,
 * and checks the outcome in the window, on the disk, with external tools and by direct calls. Two
 * certificates are created before the first test, and the tests choose between them by surname.
 * Processes are paused with signals where the test must catch a state that would otherwise pass
 * too quickly. The tests run in order on the same page: the last one goes on in the tab that the
 * one before it leaves open, with its power of attorney already chosen.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openssl, testWorld } from '../../platform/crypto/test/openssl';
import { choosePowerOfAttorney } from './choosePowerOfAttorney';
import { dropFiles } from './dropFiles';
import { getOwnCertificate } from './ownCertificate';
import { askMain, callWorker } from './requests';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

// All tests share one program, so each test closes its signing tabs.
const station = new Workstation();
let page: Page;
// Two signers are needed because the first test signs the same document again with another
// certificate.
beforeAll(async () => {
  page = await station.start();
  await getOwnCertificate(station, page, 'Мария Ёлкина');
  await getOwnCertificate(station, page, 'Анна Ковалёва');
});
afterAll(() => station.end());

/**
 * The exact match keeps out buttons whose longer names contain this one. The click fails if
 * several buttons match, so the name must be unique in what is currently shown.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Waits for the main heading, which changes with the tab and with the outcome of an operation. The
 * tests use it to know that the next step can begin.
 */
const heading = (name: string | RegExp) => page.getByRole('heading', { level: 1, name }).waitFor();

/**
 * The target is the invitation text of an empty tab or, once files are listed, the column title
 * "Название". Hidden matches are left out.
 */
const drop = (...files: string[]) =>
  dropFiles(page.getByText(/Переместите файлы сюда|^Название$/).filter({ visible: true }), files);

/**
 * Part of the name is enough, such as "Ёлкина" for "Мария Ёлкина", as long as it leaves a single
 * option to click.
 */
async function chooseCertificate(name: string): Promise<void> {
  await page.getByPlaceholder('Выбрать сертификаты').fill(name);
  await page.getByRole('option').filter({ hasText: name }).click();
}

/**
 * Goes through the menu and returns once the heading is shown, so that files can be dropped right
 * afterwards.
 */
async function openSignTab(): Promise<void> {
  await press('Меню');
  await press('Документы');
  await page.getByRole('navigation').getByText('Подпись и шифрование').click();
  await heading('Подпись и шифрование');
}

it('signs a document that is dropped on it, with a stamp, for whoever is chosen last', async () => {
  const folder = join(station.home, 'Договоры');
  mkdirSync(folder);
  const path = join(folder, 'договор № 1.pdf');
  // A real PDF with one blank page, because the stamped copy is later rendered to a picture.
  const pdf = await PDFDocument.create();
  pdf.addPage();
  writeFileSync(path, await pdf.save());

  await openSignTab();
  await drop(path);
  await page.getByRole('switch', { name: 'Подписать' }).click();
  await press('Выполнить');
  // Without a certificate, the operation must not begin but ask for one. The same button is
  // pressed again after the choice.
  await seeNotice(page, 'Выберите сертификат подписи');
  await chooseCertificate('Ёлкина');
  await press('Настройки операций');
  // A detached signature does not contain the document. It lies beside it as a .sig file, and
  // openssl below has to be given the document with `-content`.
  await page.getByRole('combobox', { name: 'Вид подписи' }).click();
  await page.getByRole('option', { name: 'отсоединенная' }).click();
  await page.getByRole('checkbox', { name: 'Добавить печатную форму' }).click();
  await press('Выполнить');
  await press('Подтверждаю');
  await heading('Операция выполнена успешно');
  // The original stays under its name; the signature and the stamped copy are added next to it.
  expect(readdirSync(folder)).toEqual(['договор № 1.pdf', 'договор № 1.pdf.sig', 'договор № 1_штамп.pdf']);
  const { root, issuer } = testWorld();
  const files = ['-in', `${path}.sig`, '-content', path];
  // The root is the trust anchor, and the issuer is supplied as an intermediate certificate to
  // complete the chain. With the purpose "any", openssl does not insist that the certificate is
  // meant for e-mail.
  const chain = ['-CAfile', root.certificateFile, '-certfile', issuer.certificateFile, '-purpose', 'any'];
  openssl(['cms', '-verify', '-binary', '-inform', 'DER', ...files, ...chain]);
  // Without a selection by the user, the button saves the signed document, not the one with the printed stamp.
  await press('Сохранить в Архив');
  // The two files are the document and its signature.
  await page.getByRole('alert').getByText('Сохранено файлов в Архив: 2').waitFor();
  const archive = await callWorker(page, 'getDocumentsDirectory');
  expect(readdirSync(archive)).toEqual(['договор № 1.pdf', 'договор № 1.pdf.sig']);

  // Sign the document again from the results, with another certificate.
  const picture = (name: string) =>
    execFileSync('pdftoppm', ['-r', '50', join(folder, name)]).toString('base64');
  // The exact text selects the document itself and not its .sig file or the stamped copy.
  await page.getByText('договор № 1.pdf', { exact: true }).click();
  await press('Добавить в');
  await page.getByRole('menuitem', { name: 'Подпись и шифрование' }).click();
  // The new tab still has the previous signer, who must be removed before another is chosen.
  await press('Удалить сертификат');
  await chooseCertificate('Ковалёва');
  await press('Выполнить');
  await press('Подтверждаю');
  await heading('Операция выполнена успешно');
  // The names from the first run are taken, so the second run adds a number: "договор №
  // 1(1).pdf.sig" and "договор № 1_штамп(1).pdf".
  const { data } = await askMain(page, 'getSignProps', { filepath: join(folder, 'договор № 1(1).pdf.sig') });
  // The list must hold exactly three certificates, the new signer first. The empty objects stand
  // for certificates whose content is not compared.
  expect(data).toMatchObject([{ isValid: true, certs: [{ subjectFriendlyName: 'Анна Ковалёва' }, {}, {}] }]);
  // Both stamped copies are rendered by `pdftoppm` at 50 dpi. If the pictures were equal, the
  // stamp would not show the new signer.
  expect(picture('договор № 1_штамп(1).pdf')).not.toBe(picture('договор № 1_штамп.pdf'));
  // One for the first results and one for the tab that was opened from them.
  await page.keyboard.press('Control+W');
  await page.keyboard.press('Control+W');
});

it('encrypts a document, and signs what is taken out of it only into a folder that stays', async () => {
  const path = join(station.home, 'секрет.txt');
  writeFileSync(path, 'Никому не говорите');
  await openSignTab();
  await drop(path);
  await page.getByRole('switch', { name: 'Зашифровать' }).click();
  const names = page.getByPlaceholder('Выбрать сертификаты');
  await names.click();
  await page.keyboard.type('Мария Ёлкина');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // The field must be empty for the next name.
  await expect.poll(() => names.inputValue()).toBe('');
  // The chosen certificate has appeared under the pointer, which could open a tooltip.
  await page.waitForTimeout(600);
  expect(await page.getByRole('tooltip').count(), 'nothing covers the next names').toBe(0);
  await press('Выполнить');
  await heading('Операция выполнена успешно');
  // The button shows that the file is being saved, so that the user does not click again.
  const save = page.getByRole('button', { name: 'Сохранить в Архив' });
  // While the process is stopped it cannot finish saving, so the turning sign stays until the test
  // has seen it.
  process.kill(station.process.pid!, 'SIGSTOP');
  try {
    await save.click();
    await save.locator('.turning').waitFor();
  } finally {
    // Must run even if the sign does not appear, because a stopped process could not react to the
    // end of the tests.
    process.kill(station.process.pid!, 'SIGCONT');
  }
  await save.locator('.turning').waitFor({ state: 'detached' });
  await seeNotice(page, 'Сохранено в Архив: секрет.txt.enc');
  // Passes the selected file to another tab. The menu item and the heading of the tab it opens
  // have the same text, so one name serves for both.
  const handOver = async (name: string) => {
    await press('Добавить в');
    await page.getByRole('menuitem', { name }).click();
    await heading(name);
  };
  await handOver('Проверка и расшифрование');
  // Selects the decrypted file, not "секрет.txt.enc". The same text may also be in a tab that is
  // now hidden.
  await page.getByText('секрет.txt', { exact: true }).filter({ visible: true }).click();
  await handOver('Подпись и шифрование');
  await page.getByRole('switch', { name: 'Подписать' }).click();
  await chooseCertificate('Ёлкина');
  await press('Выполнить');
  // The decrypted file came out of another operation, so signing must ask where to put the result
  // instead of starting.
  await seeNotice(page, 'Укажите папку для сохранения результата');
  // The encryption and the two tabs opened by `handOver`.
  for (let tab = 0; tab < 3; tab++) await page.keyboard.press('Control+W');
});

it('signs thousands of files while others work goes on, until the tab is closed or the worker dies', async () => {
  const folder = join(station.home, 'Много');
  mkdirSync(folder);
  // So many that signing is still under way when the test interferes.
  for (let i = 0; i < 2000; i++) writeFileSync(join(folder, `договор ${i}.txt`), `Договор № ${i}`);
  // Progress is counted on the disk, so it can be followed while the tab is hidden, closed or
  // without a worker.
  const signatures = () => readdirSync(folder).filter((name) => name.endsWith('.sig'));
  const signed = () => signatures().length;
  // Pause the worker while the test uses the window, or else all files may be signed before the test continues.
  const worker = (signal: 'SIGSTOP' | 'SIGCONT' | 'SIGKILL') =>
    process.kill(station.worker('Backend'), signal);
  // Starts signing and returns with the worker paused and at least one signature written. The
  // caller has to continue or kill the worker. Its process is looked up at every signal, so after
  // a kill the signals go to the new one.
  const begin = async () => {
    await openSignTab();
    await drop(folder);
    await page.getByText('договор 0.txt', { exact: true }).waitFor();
    await page.getByRole('switch', { name: 'Подписать' }).click();
    await chooseCertificate('Ёлкина');
    await press('Выполнить');
    // The wait starts before the confirmation is pressed, so that no time is lost between the
    // first signature and the pause.
    const begun = waitFor(() => signed() > 0, 'the first signature').then(() => worker('SIGSTOP'));
    await press('Подтверждаю');
    await begun;
    // Makes sure that the pause came in time; otherwise the steps that follow would prove nothing.
    expect(signed()).toBeLessThan(2000);
  };

  await begin();
  await press('Меню');
  await press('О программе');
  const before = signed();
  worker('SIGCONT');
  // A hundred more signatures show that work goes on in a tab that is not shown, beyond a file
  // that was already in hand.
  await waitFor(() => signed() > before + 100, 'files signed unseen');
  worker('SIGSTOP');
  await page.getByRole('tab', { name: 'Подпись и шифрование' }).click();
  // SIGKILL also ends a process that is stopped, so the worker dies in the middle of the work.
  worker('SIGKILL');
  await heading('Операция выполнена с ошибками');
  // The list scrolls to the failed files, which are below all signed ones.
  await page.getByRole('button', { name: /^Неуспешно \(\d+ из 2000\)$/ }).waitFor();
  await page.getByText('Обработка файла прервана').first().waitFor();
  await page.keyboard.press('Control+W');

  // Otherwise the old signatures would satisfy the wait for the first one, and `begin` would pause
  // the worker before it has signed anything.
  for (const name of signatures()) rmSync(join(folder, name));
  await begin();
  // The tab is closed while the worker is paused. The question is answered with "Остановить"
  // first, and only then may the worker go on and learn of it.
  await page.keyboard.press('Control+W');
  await press('Остановить');
  worker('SIGCONT');
  // The worker may still finish what it had begun, so the test waits until the number has not
  // changed for half a second.
  await waitFor(async () => {
    const before = signed();
    await page.waitForTimeout(500);
    return signed() === before;
  }, 'the last signature');
  expect(signed()).toBeLessThan(2000);
});

// Leaves the tab open with the power of attorney chosen, as the next test needs it.
it('says of a chosen power of attorney when its principal has been revoked since', async () => {
  const { issuer } = testWorld();
  const at = (name: string) => join(station.home, name);
  await openSignTab();
  await page.getByRole('switch', { name: 'Подписать' }).click();
  const principal = await choosePowerOfAttorney(station, page);
  // The pointer stays here, so the text on the state has to change by itself when the revocation
  // list is imported and not because of another hover.
  await page.getByText('мчд.xml').filter({ visible: true }).hover();
  await page.getByText('Действительна', { exact: true }).waitFor();
  writeFileSync(at('отзыв.crl'), issuer.revocationListWith(principal, []));
  await askMain(page, 'importCertificate', { path: at('отзыв.crl'), store: 'CRL' });
  await page.getByText(/^Недействительна · Сертификат отозван/).waitFor();

  // The panel for choosing the power of attorney shows the revocation, too.
  await press('Редактировать');
  // Looks within the dialog, since the same words can be shown outside it.
  const panel = page.getByRole('dialog', { name: 'Добавить доверенность' });
  await panel.getByText(/^Недействительна · Сертификат отозван/).waitFor();
  const { data = [] } = await callWorker(page, 'getCerts', false);
  // The imported list is found among the items by the SHA-1 of the bytes of its file.
  const hash = createHash('sha1')
    .update(readFileSync(at('отзыв.crl')))
    .digest('hex');
  await askMain(
    page,
    'removeCRL',
    data.find((item) => item.hash === hash)!,
  );
  // With the list removed, the open panel must return to the valid state without being opened
  // again.
  await panel.getByText('Действительна', { exact: true }).waitFor();
  await page.keyboard.press('Escape');
});

// Goes on in the tab of the previous test, where signing is switched on and the power of attorney
// is chosen. Only the document and the certificate are missing.
it('lays the power of attorney beside what is signed with it, and shows what its signature is worth', async () => {
  const folder = join(station.home, 'По доверенности');
  mkdirSync(folder);
  const document = join(folder, 'акт.txt');
  writeFileSync(document, 'Акт');
  await drop(document);
  await chooseCertificate('Ёлкина');
  await press('Выполнить');
  await press('Подтверждаю');
  await heading('Операция выполнена успешно');
  await press('Файлы доверенности');
  // The row of the signature that belongs to the power of attorney, not the one of the signed
  // document.
  const signature = page.getByRole('row').filter({ hasText: 'мчд.xml.sig' });
  await signature.getByRole('img', { name: 'Подпись действительна' }).waitFor();
  await page.keyboard.press('Control+W');
});
