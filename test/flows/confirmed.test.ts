/*
 * Drives the program's window while files, choices and processes change between what the user sees
 * and what gets processed, then checks the results on disk. One workstation and one page serve
 * every test, so each test closes its tabs with Control+W and works in a fresh folder. Helpers
 * work the window by its visible Russian labels, and others prepare or swap files behind its back.
 * Signatures are made and read with openssl, so a mistake in the program's own cryptography cannot
 * confirm itself. Within a test the order of swap, click and wait is the point: moving a swap
 * across a confirmation changes what is tested.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { openssl, testWorld } from '../../platform/crypto/test/openssl';
import { dropFiles } from './dropFiles';
import { getOwnCertificate } from './ownCertificate';
import { callWorker } from './requests';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

// The program must process what the user has seen, even if other programs replace files in the meantime.
const station = new Workstation();
let page: Page;
let folder: string;
// Two certificates are needed because the first test exchanges one person for the other. Later
// steps pick them by surname alone, so the surnames must differ.
beforeAll(async () => {
  page = await station.start();
  for (const name of ['Мария Ёлкина', 'Анна Ковалёва']) await getOwnCertificate(station, page, name);
});
afterAll(() => station.end());

let count = 0;
beforeEach(async () => {
  // The counter gives a new name for each test, `Папка 0`, then `Папка 1`. Without it `mkdirSync`
  // would throw on the second test, and the `readdirSync` checks would see files left by earlier
  // ones.
  folder = join(station.home, `Папка ${count++}`);
  mkdirSync(folder);
});

/**
 * The default content contains the file's name, so a signed text tells which file it came from.
 */
const aFile = (name: string, content = `Текст файла ${name}`): string => {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
};
/** Saves a file as many programs do: writes a temporary file and renames it. */
const exchange = (path: string, content: string | Uint8Array): void => {
  // The temporary file lies beside the target, so the rename replaces it in one step: a reader
  // finds the old content or the new, never half of it. The path then leads to a different file,
  // and a handle opened earlier still reads the old one.
  writeFileSync(`${path}~`, content);
  renameSync(`${path}~`, path);
};
/**
 * A click fails if several elements match. The exact name and the visibility filter keep out
 * longer labels and buttons that are in the page but not shown.
 */
const press = (name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).click();
const choose = async (menu: string, entry: string): Promise<void> => {
  await press(menu);
  await page.getByRole('menuitem', { name: entry }).click();
};
const heading = (name: string | RegExp) => page.getByRole('heading', { level: 1, name }).waitFor();
/**
 * The exact text keeps `договор.txt` from matching a row that shows only `договор.txt.sig`.
 */
const row = (name: string) =>
  page
    .getByRole('row')
    .filter({ has: page.getByText(name, { exact: true }) })
    .filter({ visible: true });
/**
 * Must be called before the click that asks for a path, because the answer has to be in place by
 * then.
 */
const answerDialog = (...paths: readonly string[]) =>
  writeFileSync(join(station.home, 'dialog.json'), JSON.stringify(paths));

async function openTab(name: string, ...files: readonly string[]): Promise<void> {
  await press('Меню');
  await press('Документы');
  await page.getByRole('navigation').getByText(name).click();
  await heading(name);
  // The target is either the hint to drop files or the column title `Название`, whichever is
  // visible.
  await dropFiles(page.getByText(/Переместите файлы сюда|^Название$/).filter({ visible: true }), files);
}

const field = (label: string) => page.getByPlaceholder(label).filter({ visible: true });
async function chooseCertificate(name: string): Promise<void> {
  await field('Выбрать сертификаты').fill(name);
  await page.getByRole('option').filter({ hasText: name }).click();
}
const turnOn = (operation: string) =>
  page.getByRole('switch', { name: operation }).filter({ visible: true }).click();
/**
 * SIGSTOP freezes the backend process while the window goes on taking clicks, so a test can act
 * between a request and its answer. Each stop needs its SIGCONT, or the following waits run out of
 * time.
 */
const worker = (signal: 'SIGSTOP' | 'SIGCONT') => process.kill(station.worker('Backend'), signal);

/** Returns the signer and the signed text. Uses openssl, so that it does not depend on the code under test. */
function readSignature(path: string): { signer: string; text: string } {
  // The root is the trust anchor and the issuer fills the gap between it and the signer. `-purpose
  // any` lifts the check for mail signing that openssl would otherwise make.
  const { root, issuer } = testWorld();
  // The first openssl call writes the signer's certificate here and the second reads it, so their
  // order is fixed. The file stays beside the signature.
  const signer = `${path}.pem`;
  const chain = ['-CAfile', root.certificateFile, '-certfile', issuer.certificateFile, '-purpose', 'any'];
  const text = openssl([
    'cms',
    '-verify',
    '-binary',
    '-inform',
    'DER',
    '-in',
    path,
    '-signer',
    signer,
    ...chain,
  ]);
  // These name options print Cyrillic letters as they are. Otherwise they would come out as
  // escaped bytes and no name would match.
  const options = ['-noout', '-subject', '-nameopt', 'utf8,-esc_msb'];
  return { signer: openssl(['x509', '-in', signer, ...options]).toString(), text: text.toString() };
}

it('signs and encrypts for those who are chosen when a slow drive has answered', async () => {
  const contract = aFile('договор.txt');
  await openTab('Подпись и шифрование', contract);
  await row('договор.txt').waitFor();
  await turnOn('Подписать');
  await chooseCertificate('Ёлкина');
  // With the backend frozen, the certificate is changed after `Выполнить` but before
  // `Подтверждаю`. The signature must carry the second name, the one on display when the user
  // agrees.
  worker('SIGSTOP');
  await press('Выполнить');
  await press('Удалить сертификат');
  await chooseCertificate('Ковалёва');
  worker('SIGCONT');
  await press('Подтверждаю');
  await heading('Операция выполнена успешно');
  expect(readSignature(`${contract}.sig`)).toEqual({
    signer: expect.stringContaining('Анна Ковалёва') as string,
    text: 'Текст файла договор.txt',
  });
  await page.keyboard.press('Control+W');

  const secret = aFile('тайна.txt');
  await openTab('Подпись и шифрование', secret);
  await row('тайна.txt').waitFor();
  await turnOn('Зашифровать');
  for (const name of ['Ёлкина', 'Ковалёва']) await chooseCertificate(name);
  // Both recipients are chosen, and the first is removed while the backend is frozen. The envelope
  // must then name only `Анна Ковалёва`.
  worker('SIGSTOP');
  await press('Выполнить');
  await page
    .getByRole('button', { name: /^Удалить/ })
    .filter({ visible: true })
    .first()
    .click();
  worker('SIGCONT');
  await heading('Операция выполнена успешно');
  const envelope = openssl(['cms', '-cmsout', '-print', '-noout', '-inform', 'DER', '-in', `${secret}.enc`]);
  const { data = [] } = await callWorker(page, 'getCerts', true);
  // openssl prints these serial numbers in decimal, while `getCerts` gives hexadecimal text: 4096
  // here equals `1000` there, since parseInt('1000', 16) is 4096. The comparison is exact only for
  // serials below 2^53.
  const serials = [...envelope.toString().matchAll(/serialNumber: (\d+)/g)].map(([, number]) =>
    Number(number),
  );
  const recipients = data.filter(({ serial }) => serials.includes(parseInt(serial!, 16)));
  expect(recipients.map(({ subjectFriendlyName }) => subjectFriendlyName)).toEqual(['Анна Ковалёва']);
  await page.keyboard.press('Control+W');
});

it('signs no text that the user has not agreed to', async () => {
  // The first file changes before the question, the second after it, and the third not at all.
  // Only the second must be refused.
  const [seen, forged, late] = ['видел.txt', 'подменён.txt', 'поздно.txt'].map((name) => aFile(name));
  // Signatures without a certificate: their signer and validity are unknown.
  const [nameless, other] = ['Плачу 100', 'Плачу 900'].map((text) => {
    const path = join(folder, `${text}.p7s`);
    // The new ending keeps these signatures out of the later list of `.sig` files, which must hold
    // only what the program made.
    renameSync(signed(text, text, ['-nodetach', '-nocerts']), path);
    return path;
  });
  const bytes = readFileSync(other!);
  await openTab('Подпись и шифрование', seen!, forged!, late!, nameless!);
  await row('поздно.txt').waitFor();
  await turnOn('Подписать');
  await chooseCertificate('Ёлкина');
  exchange(seen!, 'Новый текст');
  // The user returns from the program that showed the old text, and the list is refreshed.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  // The size proves that the list was refreshed: ten Cyrillic letters of two bytes and a space
  // make 21, while the old text had 36. Starting earlier could leave the old state in the list.
  await row('видел.txt').getByText('21 B').waitFor();
  await press('Выполнить');
  // The question names the changed file, so the user can read it before they agree.
  await page.getByText('Изменены: видел.txt').waitFor();
  // Both swaps come after the question and before the consent, so the user has agreed to content
  // that is no longer there.
  exchange(forged!, 'Отдать всё');
  exchange(nameless!, bytes);
  await press('Подтверждаю');
  await heading('Операция выполнена с ошибками');
  await page.getByText('Файл изменился после подтверждения').first().waitFor();
  expect(readdirSync(folder).filter((name) => name.endsWith('.sig'))).toEqual([
    'видел.txt.sig',
    'поздно.txt.sig',
  ]);
  // The new text is right here, because the question had named this file as changed before the
  // user agreed.
  expect(readSignature(`${seen!}.sig`).text).toBe('Новый текст');
  expect(readFileSync(nameless!)).toEqual(bytes);
  await page.keyboard.press('Control+W');
});

/** Creates a document and signs it with openssl, not with the code under test. Returns the path of the signature. */
function signed(name: string, text: string, options = ['-nodetach']): string {
  // With the default options the text is embedded in the signature. With an empty list it is
  // detached, and the document itself is needed for checking.
  const { certificateFile, keyFile } = testWorld().ivan;
  const document = aFile(name, text);
  const signer = ['-signer', certificateFile, '-inkey', keyFile, ...options];
  const issuer = ['-certfile', testWorld().issuer.certificateFile];
  const out = `${document}.sig`;
  openssl(['cms', '-sign', '-binary', '-outform', 'DER', '-in', document, '-out', out, ...signer, ...issuer]);
  return out;
}

it('saves signatures with their documents, and nothing that was put into the place of one', async () => {
  const contract = signed('договор.txt', 'Плачу 100', []);
  const paper = join(folder, 'скан.txt');
  const act = signed('акт.txt', 'Работа принята', []);
  // The detached signature `акт.txt.sig` loses its document, which now has an unrelated name.
  renameSync(join(folder, 'акт.txt'), paper);
  const [order, letter] = ['приказ.txt', 'письмо.txt'].map((name) => signed(name, 'Уволить Иванова'));
  await openTab('Проверка и расшифрование', contract, act, order!, letter!);
  for (const name of ['договор.txt.sig', 'приказ.txt.sig', 'письмо.txt.sig']) {
    await row(name).getByText('Подпись действительна').waitFor();
  }
  // The document has been renamed, so the program cannot find it by the name of the signature.
  await row('акт.txt.sig').click();
  await press('Подробно');
  answerDialog(paper);
  await press('Указать путь к файлу.');
  await row('акт.txt.sig').getByText('Подпись действительна').waitFor();

  // Latin-1 maps each byte to one character and back, so only the replaced byte changes. `У` is D0
  // A3 in UTF-8 and `Ф` is D0 A4, so `Уволить` becomes `Фволить`. The length stays the same and
  // the structure readable, but the text no longer matches its signature.
  for (const path of [order!, letter!]) {
    exchange(
      path,
      Buffer.from(readFileSync(path).toString('latin1').replace('\xd0\xa3', '\xd0\xa4'), 'latin1'),
    );
  }
  await row('письмо.txt.sig').click();
  await press('Отправить');
  await seeNotice(page, 'Документ письмо.txt.sig не отправлен');
  await press('Удалить');
  await page.getByRole('checkbox', { name: 'Выделить все' }).filter({ visible: true }).click();
  const target = join(folder, 'сохранено');
  mkdirSync(target);
  answerDialog(target);
  await choose('Сохранить', 'На компьютере');
  await seeNotice(page, 'Документ приказ.txt.sig не сохранён');
  // Polls because copying may go on after the notice. The document found as `скан.txt` must arrive
  // as `акт.txt`, the name its signature expects.
  await expect
    .poll(() => readdirSync(target))
    .toEqual(['акт.txt', 'акт.txt.sig', 'договор.txt', 'договор.txt.sig']);
  expect(readFileSync(join(target, 'акт.txt'), 'utf8')).toBe('Работа принята');
  // Without a notice, the user would believe that the missing document is saved, too.
  renameSync(paper, `${paper}~`);
  await choose('Сохранить', 'В Архив');
  await seeNotice(page, `Не удалось сохранить файл ${paper}`);
  await page.keyboard.press('Control+W');
});

it('opens an encrypted file anew that was replaced, and lets nobody write into what is going to vanish', async () => {
  const { data = [] } = await callWorker(page, 'getCerts', true);
  const encryptCerts = data.filter(({ category }) => category === 'MY');
  // Has the worker encrypt directly, without the window. The result is renamed after reading:
  // otherwise the next call would find the old file at once and return the old bytes.
  const encrypt = async (text: string): Promise<Buffer> => {
    const params = { signParams: { settingsCMS: {} }, encryptParams: {}, tmpDirName: 'made' };
    const order = { processOperations: { encrypt: true }, encryptCerts, callbackChannel: 'made' };
    await callWorker(page, 'processFile', [{ ...order, ...params, filePath: aFile('анкета.txt', text) }]);
    const made = join(folder, 'анкета.txt.enc');
    await waitFor(() => existsSync(made), 'the encrypted file');
    const bytes = readFileSync(made);
    renameSync(made, join(folder, 'старое'));
    return bytes;
  };
  const path = join(folder, 'форма.txt.enc');
  writeFileSync(path, await encrypt('Старая'));
  // Forgets earlier openings first, so the first entry belongs to this double click.
  const opened = async () => {
    station.forgetOpened();
    await row('форма.txt').dblclick();
    return waitFor(() => station.opened()[0], 'the form');
  };
  await openTab('Проверка и расшифрование', path);
  expect(readFileSync(await opened(), 'utf8')).toBe('Старая');
  exchange(path, await encrypt('Новая'));
  await dropFiles(page.getByText('Название', { exact: true }).filter({ visible: true }), [path]);
  // Each poll double-clicks again, because the first tries may still open the old text while the
  // dropped file is being processed.
  await expect.poll(async () => readFileSync(await opened(), 'utf8')).toBe('Новая');
  await page.keyboard.press('Control+W');
});
