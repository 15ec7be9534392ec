/*
 * Runs reverseProcess on real files that were signed and encrypted with a test certificate, and
 * checks which files it lists, what they are called and where they are saved. The setup builds two
 * inputs with the same name, doc.pdf.sig.enc, one around an attached signature and one around a
 * detached one. The tests share these and one folder, so a test that needs another name works on a
 * copy.
 */
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join, sep } from 'node:path';
import { beforeAll, expect, it } from 'vitest';
import type { pki } from '../../../platform/crypto';
import { testWorld } from '../../../platform/crypto/test/openssl';
import { installHolder } from '../../../platform/crypto/test/providerFolder';
import { TEMP_DIR } from '../../constants/paths';
import { reverseProcess } from './reverseProcess';
import { aSignOrder, openOperations } from './signing.fixture';

const operations = openOperations();
/**
 * Recipient and signer in one: the setup signs with this certificate and encrypts for it.
 */
let ivan: pki.Certificate;
let folder: string;
/** The same document, signed and then encrypted. */
let [attached, detached]: string[] = [];

beforeAll(async () => {
  const { signFile, encryptFile } = await operations;
  ivan = installHolder(testWorld().ivan);
  folder = mkdtempSync(join(tmpdir(), 'reverse.'));
  // Each sign type gets its own subfolder, because both documents are called doc.pdf. The names
  // grow from doc.pdf to doc.pdf.sig to doc.pdf.sig.enc.
  const make = async (signType: 'attached' | 'detached') => {
    const filePath = join(folder, signType, 'doc.pdf');
    mkdirSync(dirname(filePath));
    writeFileSync(filePath, 'документ');
    const signParams = { signType, settingsCMS: {} };
    const signed = await signFile(aSignOrder({ certPkiObject: ivan, filePath, signParams }));
    const encrypted = await encryptFile({
      certPkiObjects: [ivan],
      filePath: signed.files[0]!.path,
      selectedPath: '',
      encryptParams: {},
      deleteSourceFiles: false,
      signOperation: true,
    });
    return encrypted.files[0]!.path;
  };
  [attached, detached] = [await make('attached'), await make('detached')];
});

/**
 * Reduces a result to file names and error titles, so that one comparison covers order, final
 * marks and failures.
 */
const shown = ({ data, errorMsgs }: Awaited<ReturnType<typeof reverseProcess>>) => [
  data.map(({ path, isFinal }) => (isFinal ? `${basename(path)} (final)` : basename(path))),
  errorMsgs.map(({ title }) => title),
];

it('opens a file that was encrypted twice down to its document', async () => {
  const { encryptFile } = await operations;
  const filePath = join(folder, 'приказ.txt');
  writeFileSync(filePath, 'приказ');
  // The source must be given up here. If it were kept, the second encryption would choose a new
  // name instead of replacing the file.
  const order = { certPkiObjects: [ivan], selectedPath: '', encryptParams: {}, deleteSourceFiles: true };
  // Encrypting the encrypted file again replaces it under the same name.
  for (const path of [filePath, `${filePath}.enc`]) {
    await encryptFile({ ...order, filePath: path, signOperation: false });
  }
  // Both layers have the same name. nameInside proposes "приказ.txt" after the first step, so the
  // second ".enc" in the list comes from the path that decryptFile returns, and the loop goes on
  // because of it.
  const { data, errorMsgs } = await reverseProcess([`${filePath}.enc`], 'twice', false, false);
  expect([data.map(({ name }) => name), errorMsgs]).toEqual([
    ['приказ.txt.enc', 'приказ.txt.enc', 'приказ.txt'],
    [],
  ]);
  expect(readFileSync(data[2]!.path, 'utf8')).toBe('приказ');

  // Other programs add ".enc" each time.
  renameSync(`${filePath}.enc`, `${filePath}.enc.enc`);
  // Here each step simply takes one ".enc" off the name.
  const ofOthers = await reverseProcess([`${filePath}.enc.enc`], 'twice', false, false);
  expect(shown(ofOthers)).toEqual([['приказ.txt.enc.enc', 'приказ.txt.enc', 'приказ.txt (final)'], []]);
});

// Once ".enc" is gone, the counter moves in front of the extension: "archived.zip (1)" becomes
// "archived (1).zip". In "Отчёт 3.5 (1)" the ".5" does not count as an extension, so the name
// stays.
it.each([
  ['archived.zip (1).enc', 'archived (1).zip'],
  ['Договор (1).pdf.enc', 'Договор (1).pdf'],
  ['план (2).enc', 'план (2)'],
  ['a.b(1).enc', 'a(1).b'],
  ['Отчёт 3.5 (1).docx.enc', 'Отчёт 3.5 (1).docx'],
  ['Отчёт 3.5 (1).enc', 'Отчёт 3.5 (1)'],
])('finds in %s, as browsers call a second download, %s', async (name, inside) => {
  const path = join(folder, name);
  copyFileSync(attached!, path);
  // One step is enough: the inner name is derived from the outer one, although the content is a
  // signature.
  const { data } = await reverseProcess([path], 'downloads', false, true);
  expect(data.map((file) => file.name)).toEqual([name, inside]);
});

it('takes a file apart down to its document, or by one step', async () => {
  const whole = await reverseProcess([attached!], 'tab1', false, false);
  expect(shown(whole)).toEqual([['doc.pdf.sig.enc', 'doc.pdf.sig', 'doc.pdf (final)'], []]);
  const { path } = whole.data[2]!;
  expect(path.startsWith(join(TEMP_DIR, 'tab1') + sep)).toBe(true);
  expect(readFileSync(path, 'utf8')).toBe('документ');
  // With executeOnce the loop ends after decryption, so the signature itself becomes the final
  // file.
  const again = await reverseProcess([attached!], 'tab1', false, true);
  expect(shown(again)).toEqual([['doc.pdf.sig.enc', 'doc.pdf.sig (final)'], []]);
  // The content of each source file goes to a new folder, and everything extracted from that content stays there.
  const inside = again.data[1]!.path;
  expect(dirname(inside)).not.toBe(dirname(path));
  // This source already lies in the folder of the tab, so makeFolder returns its own folder
  // instead of creating another.
  const [, document] = (await reverseProcess([inside], 'tab1', false, true)).data;
  expect(dirname(document!.path)).toBe(dirname(inside));

  // A ".bin" file may contain anything.
  const data = join(folder, 'прошивка.bin');
  writeFileSync(data, 'не подпись');
  expect(shown(await reverseProcess([data], 'tab1', false, true))).toEqual([['прошивка.bin (final)'], []]);
});

it('tells what it could not do, and goes on with the next file', async () => {
  const missing = join(folder, 'нет.sig');
  const plain = join(folder, 'attached', 'doc.pdf');
  // The directory is skipped without a message. The detached signature is listed as final before
  // the error is thrown, and the document after it is still processed.
  const result = await reverseProcess([missing, folder, detached!, plain], '', false, false);
  expect(shown(result)).toEqual([
    ['doc.pdf.sig.enc', 'doc.pdf.sig (final)', 'doc.pdf (final)'],
    [`Не удалось открыть файл ${missing}`, 'Нельзя снять откреплённую подпись с файла doc.pdf.sig.enc'],
  ]);
  expect(result.errorMsgs[0]!.text).toContain('ENOENT');
  // A tab name that leads out of the temp folder ends in an error before anything is listed.
  const outside = await reverseProcess([plain], '../x', false, false);
  expect(shown(outside)).toEqual([[], ['Не удалось выполнить обратную операцию ']]);
  // The archive stays in the list because unpack adds it before unzip fails. The unusual case of
  // the extension does not matter.
  const broken = join(folder, 'pack.Zip');
  writeFileSync(broken, 'x');
  expect(shown(await reverseProcess([broken], 'tab1', true, true))).toEqual([
    ['pack.Zip'],
    ['Не удалось разархивировать файл pack.Zip'],
  ]);
});
