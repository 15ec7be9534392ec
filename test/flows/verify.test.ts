/*
 * Checks what the program says about signatures and how it unpacks, decrypts and cleans up files.
 * One station, one page and one folder are shared by all tests, so tabs, files and imported
 * revocation lists of one test are still there in the next. Signatures come from openssl through
 * `signedFile`, while `run` lets the program's worker encrypt and pack. The files are then passed
 * in by a further launch or by dropping them, and the verdicts are read from the rows and the
 * document panel.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Holder, openssl, TestAuthority, testWorld } from '../../platform/crypto/test/openssl';
import type { PkiItem } from '../../src/types/pkiItem';
import type { ProcessOperations } from '../../src/types/batches';
import { dropFiles } from './dropFiles';
import { getOwnCertificate } from './ownCertificate';
import { askMain, callWorker } from './requests';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

const station = new Workstation();
const folder = join(station.home, 'Договоры');
let page: Page;

beforeAll(async () => {
  mkdirSync(folder);
  page = await station.start();
  // The certificates are requested one after another on the same page. Later tests count on
  // exactly these two having the category `MY`.
  for (const name of ['Мария Ёлкина', 'Пётр Щукин']) await getOwnCertificate(station, page, name);
});
afterAll(() => station.end());

const at = (name: string): string => join(folder, name);

/** Creates a document and signs it with openssl, not with the code under test. Returns the path of the signature. */
function signedFile(
  name: string,
  signers: readonly Holder[],
  { isDetached = false, issuer = testWorld().issuer } = {},
): string {
  // The name is part of the text, so every document differs. A later step also relies on finding
  // `.txt` inside the signed content.
  writeFileSync(at(name), `Текст файла ${name}`);
  const out = at(`${name}.sig`);
  openssl([
    ...['cms', '-sign', '-binary', '-outform', 'DER', '-in', at(name), '-out', out],
    ...['-certfile', issuer.certificateFile, ...(isDetached ? [] : ['-nodetach'])],
    ...signers.flatMap(({ certificateFile, keyFile }) => ['-signer', certificateFile, '-inkey', keyFile]),
  ]);
  // With `-nodetach` the signature contains the document. The loose copy is removed, so that the
  // program can get the text from the signature alone.
  if (!isDetached) rmSync(at(name));
  return out;
}

/** Sets the paths that the next file dialog returns. Without paths, the dialog is cancelled. */
const answerDialog = (...paths: readonly string[]): void => {
  const file = join(station.home, 'dialog.json');
  // The absence of `dialog.json` stands for a cancelled dialog. That is why an answer of an
  // earlier step must be deleted, and `force` allows for there being none.
  if (paths.length > 0) writeFileSync(file, JSON.stringify(paths));
  else rmSync(file, { force: true });
};

/**
 * The name is matched as a part of the row's text. Hidden tabs can hold rows with the same name,
 * so invisible ones are left out.
 */
const row = (name: string) => page.getByRole('row').filter({ hasText: name }).filter({ visible: true });
/** The row with exactly this name. `row` would also find the file that contains this one, such as "NAME.enc". */
const file = (name: string) => row(name).filter({ has: page.getByText(name, { exact: true }) });
const panel = () => page.getByRole('region', { name: 'Документ', exact: true }).filter({ visible: true });
const press = (name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).click();
const choose = async (menu: string, entry: string): Promise<void> => {
  await press(menu);
  await page.getByRole('menuitem', { name: entry }).click();
};

/** Processes a file and returns the name of the new file in the folder. */
async function run(
  name: string,
  processOperations: ProcessOperations,
  encryptCerts?: PkiItem[],
): Promise<string> {
  // The new file is found by comparing two listings. An order must therefore add one file, and
  // calls of `run` must not overlap. An order that adds nothing would yield `undefined` in spite
  // of the `!`.
  const before = readdirSync(folder);
  const order = { processOperations, encryptCerts, tmpDirName: 'made', callbackChannel: 'made' };
  const params = { signParams: { settingsCMS: {} }, encryptParams: {} };
  await callWorker(page, 'processFile', [{ ...order, ...params, filePath: at(name) }]);
  return readdirSync(folder).find((found) => !before.includes(found))!;
}

it('says what each signature is worth, and why one does not hold', async () => {
  const { ivan, anna512, revoked, expired } = testWorld();
  const stranger = new TestAuthority({ subject: '/CN=Чужой УЦ' });
  // This authority is issued by the known root, so its chain can be built. Nothing tells yet
  // whether its certificates are revoked, hence the verdict "не проверена" instead of
  // "недействительна" further down.
  const silent = new TestAuthority({ subject: '/CN=Молчаливый УЦ' }, testWorld().root);
  const client = silent.issue({ subject: '/CN=Клиент' });
  const contract = signedFile('договор.txt', [anna512], { isDetached: true });
  // The arguments are evaluated first, so all eight signatures exist when the running program is
  // handed their paths.
  station.launch([
    contract,
    signedFile('верно.txt', [ivan]),
    signedFile('отозван.txt', [revoked]),
    signedFile('просрочен.txt', [expired]),
    signedFile('чужой.txt', [stranger.issue({ subject: '/CN=Чужой' })], { issuer: stranger }),
    signedFile('неизвестно.txt', [client], { issuer: silent }),
    signedFile('двое.txt', [ivan, revoked]),
    signedFile('ничей.txt', [ivan, stranger.issue({ subject: '/CN=Ничей' })]),
  ]);
  await row('договор.txt.sig').getByText('Подпись действительна').waitFor();
  await press('Подробно');
  await panel().getByText('Подпись документа действительна').waitFor();

  const BROKEN = 'Подпись недействительна';
  // Each entry holds a part of the file name, the status in the row, and then the texts expected
  // in the panel. For "двое" and "ничей", one signature holds and the other does not, and the
  // document as a whole must count as broken. The patterns are anchored because "Недействительна"
  // would otherwise also match a search for "действительна", which ignores case.
  for (const [name, status, ...texts] of [
    [
      'верно',
      'Подпись действительна',
      'Подпись документа действительна',
      'Подписан документ внутри этого файла',
      'Иванов Иван',
    ],
    ['отозван', BROKEN, 'Подпись документа недействительна', /^Сертификат отозван \d/],
    ['просрочен', BROKEN, 'Подпись документа недействительна', /^Срок действия истёк \d/],
    [
      'чужой',
      BROKEN,
      'Подпись документа недействительна',
      'Корневого сертификата «Чужой УЦ» нет среди доверенных',
    ],
    [
      'неизвестно',
      'Подпись не проверена',
      'Не удалось проверить подпись',
      /^Не удалось узнать, не отозван ли сертификат/,
    ],
    ['двое', BROKEN, 'Подпись документа недействительна', /^Действительна$/, /^Недействительна$/],
    [
      'ничей',
      BROKEN,
      'Подпись документа недействительна',
      /^Действительна$/,
      /^Нет сертификата издателя «Чуж/,
    ],
  ] as const) {
    await row(name).getByText(status).waitFor();
    await row(name).click();
    // Several elements may contain the text, and Playwright rejects an ambiguous match without
    // `first`.
    for (const text of texts) await panel().getByText(text).first().waitFor();
  }
  // The user follows the advice and imports the revocation list of this CA, which contains the signer's certificate.
  const list = silent.revocationListWith(client, []);
  writeFileSync(at('список.crl'), list);
  await press('Меню');
  await press('Сертификаты');
  await askMain(page, 'importCertificate', { path: at('список.crl'), store: 'CRL' });
  await page.getByRole('tab', { name: /^Проверка/ }).click();
  // No refresh is pressed in between. The imported list must change the earlier verdict "Подпись
  // не проверена" by itself.
  await row('неизвестно').getByText(BROKEN).waitFor();

  await row('двое').click();
  // Open one of two signatures, then a CA certificate of its chain. The back button must return through both.
  await panel()
    .getByRole('button', { name: /Отозванный/ })
    .click();
  await panel()
    .getByRole('button', { name: /Корневой УЦ/ })
    .click();
  for (const heading of ['Подпись', 'Общий статус']) {
    await press('Назад');
    await panel().getByRole('heading', { name: heading, exact: true }).waitFor();
  }

  // Another document lies next to the signature. The signed document inside the signature must be opened instead.
  writeFileSync(at('верно.txt'), 'Подделка');
  await row('верно').dblclick();
  const opened = await waitFor(() => station.opened()[0], 'the signed document');
  expect(readFileSync(opened, 'utf8')).toBe('Текст файла верно.txt');
  // Content comes before the certificates in a CMS file, so the first `.txt` is the one in the
  // signed text. The replacement has the same length, which keeps the DER structure readable, and
  // `latin1` carries each byte through the string unchanged.
  const forged = readFileSync(at('верно.txt.sig')).toString('latin1').replace('.txt', '.doc');
  writeFileSync(at('верно.txt.sig'), forged, 'latin1');
  await row('верно').dblclick();
  await seeNotice(page, 'Документ верно.txt.sig не открыт');
  await row('верно').getByText(BROKEN).waitFor();

  await row('договор').click();
  copyFileSync(at('договор.txt'), at('копия.txt'));
  const bytes = readFileSync(at('договор.txt'));
  // Flips one bit of the second letter: the bytes D0 B5 ("е") become D0 B4 ("д"), so the text
  // starts with "Тдкст" and keeps its length. The copy made just before still has the signed
  // bytes.
  bytes[3]! ^= 1;
  writeFileSync(at('договор.txt'), bytes);
  // The user returns from the program that has changed the document.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await panel().getByText('Документ изменён после подписания').waitFor();
  await row('договор').getByText(BROKEN).waitFor();

  answerDialog(at('копия.txt'));
  await press('Заменить документ');
  await panel().getByText('Подпись документа действительна').waitFor();
  answerDialog();
  await press('Заменить документ');
  // A cancelled dialog should change nothing, so there is no event to wait for. The pause gives a
  // wrong reaction time to show before the status is read.
  await page.waitForTimeout(300);
  await row('договор').getByText('Подпись действительна').waitFor();

  // If the chosen document is missing, the program must not use the changed one next to the signature.
  renameSync(at('копия.txt'), at('перенесено.txt'));
  await press('Обновить');
  await panel().getByText('Не найден подписанный документ.').waitFor();
  await row('договор').getByText('Ошибка').waitFor();
  answerDialog(at('перенесено.txt'));
  await press('Указать путь к файлу.');
  await panel().getByText('Подпись документа действительна').waitFor();
  // The report must be about the current document, so the signature is checked again first.
  writeFileSync(at('перенесено.txt'), 'Другой договор');
  await press('Распечатать отчет');
  await panel().getByText('Документ изменён после подписания').waitFor();
});

it('gives back every byte of what was encrypted for two and packed, for as long as a tab lists it', async () => {
  const { data = [] } = await callWorker(page, 'getCerts', true);
  const people = data.filter(({ category }) => category === 'MY');
  expect(people).toHaveLength(2);
  // 7919 leaves 138 when divided by 251, so the bytes run 0, 138, 25 and so on, and repeat after
  // 251. They are not valid UTF-8, so treating them as text on the way would damage them.
  const bytes = Buffer.from(Array.from({ length: 100_000 }, (_, index) => (index * 7919) % 251));
  writeFileSync(at('смета.xls'), bytes);
  const encrypted = await run('смета.xls', { encrypt: true }, people);
  const packed = await run(encrypted, { archiving: true });
  const nested = await run(packed, { archiving: true });

  // Some senders encrypt a document and its signature separately.
  signedFile('спор.txt', [testWorld().ivan], { isDetached: true });
  const pair = ['спор.txt.sig', 'спор.txt'];
  const sent: string[] = [];
  for (const name of pair) sent.push(at(await run(name, { encrypt: true }, people)));
  // With both originals gone, the verdict below can only come from the decrypted copies.
  for (const name of pair) rmSync(at(name));
  await dropFiles(page.getByRole('treegrid'), sent);
  await file('спор.txt.sig').getByText('Подпись действительна').waitFor();

  await dropFiles(page.getByRole('treegrid'), [at(nested)]);
  await row(nested).getByText('Разархивирован').waitFor();
  // Files inside are only extracted when the user expands the row.
  for (const [name, inside] of [
    [packed, encrypted],
    [encrypted, 'смета.xls'],
  ] as const) {
    await file(name).click();
    await page.keyboard.press('ArrowRight');
    await file(inside).waitFor();
  }
  await file('смета.xls').getByRole('checkbox').click();

  const target = join(station.home, 'сохранено');
  mkdirSync(target);
  answerDialog(target);
  await choose('Сохранить', 'На компьютере');
  await waitFor(() => existsSync(join(target, 'смета.xls')), 'the saved document');
  expect(readFileSync(join(target, 'смета.xls'))).toEqual(bytes);

  // The signing tab lists the extracted document. Closing the first tab must not delete it.
  await choose('Добавить в', 'Подпись и шифрование');
  await page.getByRole('heading', { name: 'Подпись и шифрование' }).waitFor();
  // The button shows the folder of the extracted document as its text, which gives the test the
  // path to watch.
  const from = await panel().getByRole('button', { name: /from-/ }).first().innerText();
  const document = join(from, 'смета.xls');
  await page.getByRole('tab', { name: /^Проверка/ }).hover();
  await page
    .getByRole('tab', { name: /^Проверка/ })
    .getByLabel('Закрыть вкладку')
    .click();
  // A wrong deletion could come a little after the tab has closed, so the check is made after a
  // pause.
  await page.waitForTimeout(1000);
  expect(readFileSync(document)).toEqual(bytes);
  await page.keyboard.press('Control+W');
  await waitFor(() => !existsSync(document), 'the end of what no tab lists');
});

it('judges anew also what is folded away', async () => {
  const { issuer } = testWorld();
  // A certificate issued just for this test can be revoked without spoiling the verdicts on
  // `ivan`, who signs again in the next test.
  const client = issuer.issue({ subject: '/CN=Клиент' });
  const signed = signedFile('внутри.txt', [client]);
  const packed = await run('внутри.txt.sig', { archiving: true });
  rmSync(signed);
  station.launch([at(packed)]);
  await file(packed).click();
  await page.keyboard.press('ArrowRight');
  await file('внутри.txt.sig').getByText('Подпись действительна').waitFor();
  await page.keyboard.press('ArrowLeft');
  // The row must have left the page before the list is imported. The new verdict then concerns a
  // file that was not displayed at that moment.
  await file('внутри.txt.sig').waitFor({ state: 'detached' });
  writeFileSync(at('отзыв.crl'), issuer.revocationListWith(client, []));
  await askMain(page, 'importCertificate', { path: at('отзыв.crl'), store: 'CRL' });
  await page.keyboard.press('ArrowRight');
  await file('внутри.txt.sig').getByText('Подпись недействительна').waitFor();
});

it('finds the document of a signature that was encrypted without it', async () => {
  const { data = [] } = await callWorker(page, 'getCerts', true);
  const people = data.filter(({ category }) => category === 'MY');
  const signature = signedFile('счёт.txt', [testWorld().ivan], { isDetached: true });
  // After this step the document exists only in encrypted form, while its signature lies open
  // beside it. The verdict thus depends on decrypting the `.enc` file first.
  const document = at(await run('счёт.txt', { encrypt: true }, people));
  rmSync(at('счёт.txt'));
  station.launch([signature, document]);
  await file('счёт.txt.enc').click();
  await page.keyboard.press('ArrowRight');
  await file('счёт.txt.sig').getByText('Подпись действительна').waitFor();

  // Pass both files to another tab. Closing the first tab must not delete the decrypted document.
  await file('счёт.txt.sig').click();
  await choose('Добавить в', 'Подпись и шифрование');
  await page.getByRole('heading', { name: 'Подпись и шифрование' }).waitFor();
  const folder = join(station.home, 'tmp');
  const files = readdirSync(folder, { encoding: 'utf8', recursive: true });
  // `endsWith` passes over names such as "счёт.txt.sig" and "счёт.txt.enc", which leaves the
  // decrypted document.
  const decrypted = join(
    folder,
    files.find((path) => path.endsWith('счёт.txt'))!,
  );
  await page
    .getByRole('tab', { name: /^Проверка/ })
    .last()
    .hover();
  await page
    .getByRole('tab', { name: /^Проверка/ })
    .last()
    .getByLabel('Закрыть вкладку')
    .click();
  await page.waitForTimeout(1000);
  expect(existsSync(decrypted)).toBe(true);
  await page.keyboard.press('Control+W');
  await waitFor(() => !existsSync(decrypted), 'the end of what no tab lists');
});

it('says beside a file that cannot be decrypted whose key is missing', async () => {
  writeFileSync(at('чужое.txt'), 'Не вам');
  const out = at('чужое.txt.enc');
  const { certificateFile } = testWorld().ivan;
  // The file is encrypted for `ivan` alone, whose key was given to openssl but not to the program.
  openssl([
    'cms',
    '-encrypt',
    '-binary',
    '-gost89',
    '-outform',
    'DER',
    '-in',
    at('чужое.txt'),
    '-out',
    out,
    certificateFile,
  ]);
  station.launch([out]);
  await file('чужое.txt.enc').click();
  await page.keyboard.press('ArrowRight');
  // The button toggles the panel, and an earlier test may have left it open. Pressing it without
  // looking could hide the text that is awaited next.
  if (!(await panel().isVisible())) await press('Подробно');
  await panel()
    .getByText(/не для ваших сертификатов, импортируйте .* \(Выпускающий УЦ\) вместе с ключом/)
    .waitFor();
});
