/*
 * Checks what the main process does with files, printing, the store and the context menu when the
 * window asks for it. The tests send their questions through askMain and mostly need no clicks.
 * File dialogs are answered in advance by the paths that choose writes down, and whatever the
 * program hands over for opening is read back with lastOpened. The program and its home folder are
 * shared by the tests, while the working folder and the list of opened files start afresh for each
 * one.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import iconv from 'iconv-lite';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { openssl, testWorld } from '../../platform/crypto/test/openssl';
import { SECTION } from '../../src/constants/sections';
import { askMain } from './requests';
import { waitFor, Workstation } from './workstation';

const station = new Workstation();
const { home } = station;
let page: Page;
let folder: string;

beforeAll(async () => {
  page = await station.start();
});
afterAll(() => station.end());
beforeEach(() => {
  // A new folder for each test, so that the counts of files below include nothing from another
  // one.
  folder = mkdtempSync(join(home, 'files-'));
  station.forgetOpened();
});

/**
 * Must be called before the question that opens a dialog. The answer stays in force for later
 * dialogs until it is replaced, and an empty list stands for a dialog that the user cancelled.
 */
const choose = (...paths: string[]) => writeFileSync(join(home, 'dialog.json'), JSON.stringify(paths));
/**
 * Waits only until the list has some entry. If an earlier file may still be the last one, call
 * forgetOpened before the step under test.
 */
const lastOpened = () => waitFor(() => station.opened().at(-1), 'an opened file');
/**
 * Without a second argument the file contains its own name. For 'договор.pdf.sig' that is 7
 * Cyrillic letters of 2 bytes and 8 ASCII characters, the 22 bytes expected below.
 */
const aFile = (name: string, content: string | Uint8Array = name) => {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
};
const anAttachment = (filename: string, text: string) => ({
  filename,
  content: Buffer.from(text).toString('base64'),
  size: text.length,
});

it('chooses files and folders, and copies without replacing anything', async () => {
  const file = aFile('договор.pdf.sig');
  // One path exists and one does not: the first must be returned with its properties, and the
  // second must be reported without failing the whole call.
  choose(file, join(folder, 'gone'));
  const about = { props: ['multiSelections'] } as const;
  expect(await askMain(page, 'selectFilesInDialog', about)).toMatchObject({
    data: [{ path: file, name: 'договор.pdf.sig', size: 22 }],
    errorMsgs: [
      { title: `Не удалось получить свойства файла: ${join(folder, 'gone')}`, service: SECTION.documents },
    ],
  });

  // The file already lies in this folder, so saving it here collides with itself. The number goes
  // before the whole double extension, giving договор(1).pdf.sig.
  choose(folder);
  expect(await askMain(page, 'showOpenDialogSelectPath')).toBe(folder);
  await askMain(page, 'saveUploadFile', { UploadedFile: [{ path: file }] });
  expect(readFileSync(join(folder, 'договор(1).pdf.sig'), 'utf8')).toBe('договор.pdf.sig');
  // The missing file comes first on purpose, to show that the one after it is still copied
  // although the call is rejected.
  const gone = { UploadedFile: [{ path: join(folder, 'gone') }, { path: file }] };
  await expect(askMain(page, 'saveUploadFile', gone)).rejects.toThrow('Не удалось сохранить файл');
  // The original, the copy from the first call, and the copy that the rejected call made of its
  // second file.
  expect(readdirSync(folder)).toHaveLength(3);

  // The name takes 125 * 2 + 4 = 254 bytes, one below the usual limit of 255, so saving must not
  // depend on a longer name beside it. Unlike the copies above, saveAs replaces the chosen file.
  const target = aFile(`${'я'.repeat(125)}.sig`);
  choose(target);
  expect(await askMain(page, 'saveAs', { filePath: file, extensions: ['sig'] })).toBe(target);
  expect(readFileSync(target, 'utf8')).toBe('договор.pdf.sig');

  choose();
  expect(await askMain(page, 'selectFilesInDialog', {})).toBeUndefined();
  expect(await askMain(page, 'showOpenDialogSelectPath')).toBeUndefined();
  expect(await askMain(page, 'showSaveDialog', { defaultPath: 'Письмо.eml' })).toBeUndefined();
});

it('lays a detached signature beside its own document, and beside no other one', async () => {
  const { certificateFile, keyFile } = testWorld().ivan;
  const document = aFile('договор.txt', 'Договор');
  const signature = join(folder, 'договор.txt.sig');
  const signer = ['-signer', certificateFile, '-inkey', keyFile];
  // Without -nodetach the signature does not contain the document, so the program has to find the
  // document beside it.
  openssl(['cms', '-sign', '-binary', '-outform', 'DER', '-in', document, '-out', signature, ...signer]);
  const stranger = join(mkdtempSync(join(home, 'files-')), 'договор.txt');
  writeFileSync(stranger, 'Другой договор');

  // Each argument is one separate save, and all of them go to the same new folder. Returns the
  // name the signature got there and the name of the document that the program found for it, or
  // undefined if it found none.
  const save = async (...saved: string[][]) => {
    const target = mkdtempSync(join(home, 'files-'));
    for (const paths of saved) {
      choose(target);
      await askMain(page, 'saveUploadFile', { UploadedFile: paths.map((path) => ({ path })) });
    }
    const name = readdirSync(target).find((one) => one.endsWith('.sig'))!;
    const { data } = await askMain(page, 'getSignProps', { filepath: join(target, name) });
    return [name, data![0]!.originalFile && basename(data![0]!.originalFile)];
  };
  expect(await save([document], [signature])).toEqual(['договор.txt.sig', 'договор.txt']);
  // A different document already has the name договор.txt here, so the signature is numbered and
  // does not pass for that document's own.
  expect(await save([stranger], [signature])).toEqual(['договор(1).txt.sig', undefined]);
  // Saved together, the signature keeps its name, but the document beside it has other content and
  // must not be taken for the signed one.
  expect(await save([signature, stranger])).toEqual(['договор.txt.sig', undefined]);
  // The same content from another folder: it is the content that makes a document belong to the
  // signature, not where it came from. Both orders within one save must give the same result.
  const copy = join(mkdtempSync(join(home, 'files-')), 'договор.txt');
  writeFileSync(copy, 'Договор');
  for (const both of [
    [copy, signature],
    [signature, copy],
  ])
    expect(await save(both)).toEqual(['договор.txt.sig', 'договор.txt']);
});

it('saves attachments under harmless names, several as an archive', async () => {
  choose(folder);
  // A path in the name must not lead out of the chosen folder: '../a.txt' is saved inside it as
  // '-a.txt'.
  await askMain(page, 'saveFile', { attachedFiles: [anAttachment('../a.txt', 'один')] });
  const two = [anAttachment('a.txt', 'один'), anAttachment(' ', 'два')];
  await askMain(page, 'saveFile', { attachedFiles: two });
  // Repeated to show that the second archive is numbered and leaves the first in place.
  await askMain(page, 'saveFile', { attachedFiles: two });
  expect(readdirSync(folder).sort()).toEqual(['-a.txt', 'files(1).zip', 'files.zip']);
  // Python reads the archive independently of the program, which also checks that the Cyrillic
  // name is stored so that others can read it.
  const inside = execFileSync('python3', [
    '-c',
    'import sys, zipfile; z = zipfile.ZipFile(sys.argv[1]); print([(n, z.read(n).decode()) for n in z.namelist()])',
    join(folder, 'files.zip'),
  ]);
  // An attachment whose name is only a space gets the name 'Вложение'.
  expect(inside.toString().trim()).toBe("[('a.txt', 'один'), ('Вложение', 'два')]");

  // A size of 5 with no content describes an attachment that has not been loaded. It must be
  // refused and not saved as an empty file.
  const missing = { filename: 'a.txt', content: '', size: 5 };
  await expect(askMain(page, 'saveFile', { attachedFiles: [missing] })).rejects.toThrow('не загружено');
  expect(readdirSync(folder)).toHaveLength(3);
});

it('opens attachments, but shows programs in their folder', async () => {
  // Two attachments of one letter may share a name. Both must survive, and opening the second must
  // not show the first.
  const same = [anAttachment('счёт.pdf', '1'), anAttachment('счёт.pdf', '2')];
  const written = (await askMain(page, 'saveFileInTmp', { attachedFiles: same })) ?? [];
  expect(written.map(({ filename, fromTmpDir }) => [filename, fromTmpDir])).toEqual([
    ['счёт.pdf', true],
    ['счёт(1).pdf', true],
  ]);
  await askMain(page, 'openPath', { path: written[1]!.path, tabDirName: 'tab1' });
  // The file is read-only, because changes to a temporary copy would be lost.
  expect(basename(await lastOpened())).toBe('счёт(1).pdf');
  // The mask removes the file type from the mode, leaving the permissions: the owner may read, and
  // nobody may write.
  expect(statSync(await lastOpened()).mode & 0o777).toBe(0o400);

  // The first is a program by its extension, the second only by its content, which begins with #!
  // in spite of the .txt.
  for (const [name, text] of [
    ['счёт.pdf.exe', '1'],
    ['счёт.txt', '#!/bin/sh\nrm -rf /'],
  ] as const) {
    station.forgetOpened();
    await askMain(page, 'saveFileInTmp', { attachedFiles: [anAttachment(name, text)], justOpen: true });
    // What is opened is the temporary folder, not the file in it.
    expect(basename(await lastOpened())).toMatch(/^QuorvexMail-/);
  }
  const missing = { path: join(folder, 'gone.pdf'), onlyOpen: true };
  await expect(askMain(page, 'openPath', missing)).rejects.toThrow('Не удалось открыть файл');
});

it('opens what is inside a signed file, and a detached signature itself', async () => {
  const document = aFile('договор.pdf', 'текст');
  const [key, certificate] = [join(folder, 'key.pem'), join(folder, 'cert.pem')];
  // Hides the imported helper of the same name within this test and runs the openssl command
  // directly, without its output.
  const openssl = (...args: string[]) => execFileSync('openssl', args, { stdio: 'ignore' });
  openssl(
    'req',
    '-x509',
    '-newkey',
    'rsa:2048',
    '-nodes',
    '-keyout',
    key,
    '-out',
    certificate,
    '-subj',
    '/CN=A',
  );
  // The signature is detached unless -nodetach is passed, which puts the document inside it.
  const sign = (name: string, ...options: string[]) => {
    const to = join(folder, name);
    const by = ['-signer', certificate, '-inkey', key];
    openssl('cms', '-sign', '-binary', '-in', document, ...by, '-outform', 'DER', '-out', to, ...options);
    return to;
  };
  await askMain(page, 'openPath', { path: sign('акт.pdf.sig', '-nodetach'), tabDirName: 'tab2' });
  // The name comes from the signed file without its .sig, not from the document that was signed,
  // which was договор.pdf.
  expect(basename(await lastOpened())).toBe('акт.pdf');
  expect(statSync(await lastOpened()).mode & 0o777).toBe(0o400);
  expect(readFileSync(await lastOpened(), 'utf8')).toBe('текст');

  const detached = sign('договор.pdf.sig');
  await expect(askMain(page, 'openPath', { path: detached, tabDirName: 'tab2' })).rejects.toThrow(
    'Нельзя снять откреплённую подпись с файла договор.pdf.sig',
  );
  // The call is rejected because there is nothing to take out, yet the signature file itself has
  // been opened.
  expect(await lastOpened()).toBe(detached);
  await expect(askMain(page, 'openPath', { path: aFile('тайна.txt.enc', 'нет') })).rejects.toThrow();
  // Still the file from before: an encrypted file that cannot be decrypted must open nothing.
  expect(await lastOpened()).toBe(detached);
});

it('prints letters with their pictures and without their scripts', async () => {
  const picture = join(import.meta.dirname, '..', '..', 'resources', 'public', 'logo256.png');
  const draft = { isNewMessage: true, messageId: '1' };
  const cid = await askMain(page, 'addInlineAttachmentForMessage', { url: picture, ...draft });
  // An id that is not in the store is left out of the answer and causes no error.
  const question = { signCids: [], messageCids: [cid, 'gone'] };
  expect(await askMain(page, 'getInlineAttachesFromDB', question)).toMatchObject({
    data: [{ contentId: cid, name: 'logo256.png', content: readFileSync(picture).toString('base64') }],
  });

  const htmlContent = `<html><body><img src="cid:${cid}"><p id="p">Прошу оплатить</p>
    <script>document.getElementById('p').textContent = 'Взломано'</script></body></html>`;
  const letter = {
    subject: 'Счёт <b>7</b>',
    htmlContent,
    date: new Date(),
    from: 'Анна <a@b.ru>',
    to: ['c@d.ru'],
  };
  // Both letters go into one PDF. Their text appears twice, but the subject of the second,
  // 'Ответ', must not appear.
  await askMain(page, 'printMail', [letter, { ...letter, subject: 'Ответ' }]);
  const file = await lastOpened();
  expect(basename(file)).toBe('printPreview.pdf');
  const text = execFileSync('pdftotext', ['-layout', file, '-']).toString();
  // The tags of the subject are printed as plain characters, not applied as markup.
  expect(text).toContain('Тема: Счёт <b>7</b>');
  expect(text).toContain('От кого: Анна a@b.ru');
  expect(text).toContain('Распечатано в программе Кворвекс ГОСТ 3');
  expect(text.match(/Прошу оплатить/g)).toHaveLength(2);
  expect(text).not.toMatch(/Ответ|Взломано/);
  // The list gives width and height in pixels, so the picture is embedded at its full 256 by 256.
  expect(execFileSync('pdfimages', ['-list', file]).toString()).toMatch(/ 256 +256 /);

  const wide = '<!doctype html><table width="1400"><td>Слева</td><td align="right">Справа</td></table>';
  for (const letters of [1, 2]) {
    station.forgetOpened();
    await askMain(page, 'printMail', Array(letters).fill({ ...letter, htmlContent: wide }));
    const places = execFileSync('pdftotext', ['-bbox', await lastOpened(), '-']).toString();
    // The coordinate is the right edge of the word in points. It must stay below 575, so the wide
    // table has been made to fit, both for a single letter and for two together.
    expect(Number(/xMax="([\d.]+)"[^>]*>Справа/.exec(places)?.[1])).toBeLessThan(595 - 20);
  }
  // The page must not shrink to fit a wide screenshot, or a line that can wrap: its text would be too small to read.
  const large = `<!doctype html><style>@media print { pre { white-space: pre-wrap } }</style>
    <p>Снимок</p><img src="cid:${cid}" width="1920" height="1080"><pre>${'Строка журнала '.repeat(50)}</pre>`;
  station.forgetOpened();
  await askMain(page, 'printMail', [{ ...letter, htmlContent: large }]);
  const places = execFileSync('pdftotext', ['-bbox', await lastOpened(), '-']).toString();
  // The height of the box around a word of ordinary text shows how far the page was scaled: after
  // shrinking to the picture's 1920 pixels it would fall below the 9 points required.
  const [, top, bottom] = /yMin="([\d.]+)"[^>]*yMax="([\d.]+)">Снимок/.exec(places)!;
  expect(Number(bottom) - Number(top)).toBeGreaterThan(9);

  await askMain(page, 'printDocument', { arrayBuffer: new Uint8Array(readFileSync(file)) });
  // A separate folder keeps the earlier preview from being overwritten.
  expect(dirname(await lastOpened())).not.toBe(dirname(file));
  expect(readFileSync(await lastOpened()).equals(readFileSync(file))).toBe(true);
});

it('reads a power of attorney in an old encoding', async () => {
  const xml =
    '<?xml version="1.0" encoding="windows-1251"?><Доверенность><Срок ДатаКонДовер="2027-01-31"/></Доверенность>';
  // The bytes are in windows-1251, so the reader has to follow the XML declaration. Read as UTF-8,
  // the Cyrillic names would be lost.
  choose(aFile('мчд.xml', iconv.encode(xml, 'windows-1251')));
  const { data } = await askMain(page, 'getMCHDFileProps', {});
  // Attributes are gathered under $, and child elements are arrays even when there is just one.
  expect(JSON.parse(data![0]!.xmlObject)).toEqual({
    Доверенность: { Срок: [{ $: { ДатаКонДовер: '2027-01-31' } }] },
  });
  expect(data![0]!.xsdObject).toContain('Дата окончания действия');
});

it("runs the window's own statements in the store", async () => {
  const insert = 'INSERT INTO user_params (name, value) VALUES (?, ?)';
  // Each statement takes the list of values at its own position, and the summary adds up the
  // changes of both. The apostrophe in O'H shows that values are bound and not pasted into the
  // SQL.
  const summary = await askMain(page, 'dbQuery', {
    query: [insert, insert],
    bindParams: [
      ['a', '1'],
      ['b', "O'H"],
    ],
  });
  expect(summary).toMatchObject({ changes: 2 });
  const query = "SELECT name, value FROM user_params WHERE name IN ('a', 'b') ORDER BY name";
  expect(await askMain(page, 'dbQuery', { query })).toEqual([
    { name: 'a', value: '1' },
    { name: 'b', value: "O'H" },
  ]);
  // The operation named here must turn up in the error message, so that the user learns what
  // failed.
  const pointer = { service: SECTION.settings, operation: 'Чтение' };
  await expect(askMain(page, 'dbQuery', { query: 'SELECT 1 FROM nowhere', pointer })).rejects.toThrow(
    'Чтение',
  );
});

it('offers to select the text of a letter, and to copy once there is a selection', async () => {
  const entry = (name: string) => page.getByRole('menuitem', { name });
  const selection = () => page.evaluate(() => String(document.getSelection()));
  // Not awaited yet, because the steps below need the menu while it is open; the promise is
  // awaited after the click.
  const first = askMain(page, 'showMessageContextMenu', false);
  await entry('Копировать Ctrl+C').and(page.locator('[aria-disabled=true]')).waitFor();
  await entry('Выделить всё Ctrl+A').click();
  await first;
  // An empty selection gives an empty string, which counts as false, so this waits until some text
  // is selected.
  await waitFor(selection, 'the selection');
  const second = askMain(page, 'showMessageContextMenu', true);
  await entry('Копировать Ctrl+C').and(page.locator('[aria-disabled=false]')).click();
  await second;
});
