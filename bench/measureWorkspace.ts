import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { openssl, testWorld } from '../platform/crypto/test/openssl';
import { dropFiles } from '../test/flows/dropFiles';
import { getOwnCertificate } from '../test/flows/ownCertificate';
import { Workstation } from '../test/flows/workstation';
import { clickAndWatch, FIRST_ROW, watch, wholeList } from './clickAndWatch';

const KEPT = 5000;
const ADDED = 2000;
const SIGNED = 500;

const fileOf = (folder: string, number: number): string =>
  join(folder, `${basename(folder)} № ${number}.txt`);

/** Creates a folder with `count` small files, and returns its path. */
function manyFiles(folder: string, count: number): string {
  mkdirSync(folder, { recursive: true });
  for (let i = 0; i < count; i++) writeFileSync(fileOf(folder, i), Buffer.alloc(10_240, `${i}`));
  return folder;
}

const tell = (name: string, ms: number, note = ''): void =>
  console.log(`${name.padEnd(52)}${ms.toFixed(0).padStart(8)}  ${note}`);

/**
 * Measures what the user waits for in the documents section. For comparison, signs the same files with openssl, which is started
 * for each file.
 */
export async function measureWorkspace(): Promise<void> {
  const station = new Workstation();
  try {
    const page = await station.start();
    const visible = (role: 'button' | 'switch' | 'option', name: string) =>
      page.getByRole(role, { name, exact: true }).filter({ visible: true });
    await getOwnCertificate(station, page, 'Мария Ёлкина');
    console.log(`\n${'in the window'.padEnd(52)}${'ms'.padStart(8)}`);

    const open = async () => {
      await page.keyboard.press('Control+W');
      await page.waitForTimeout(600);
      await visible('button', 'Меню').click();
      return clickAndWatch(visible('button', 'Документы'), [FIRST_ROW, wholeList(KEPT)]);
    };
    manyFiles(join(station.data, 'Documents'), KEPT);
    tell(`open the archive with ${KEPT} new files`, (await open())[1]!);
    tell('open it again: first rows', (await open())[0]!);

    const many = manyFiles(join(station.home, 'Много'), ADDED);
    const copied = watch(page, [wholeList(KEPT + ADDED)]);
    await dropFiles(page.getByRole('grid', { name: 'Архив' }), [many]);
    tell(`copy ${ADDED} files into it`, (await copied)[0]!);

    const openSignTab = async (folder: string, count: number): Promise<number> => {
      await page.getByRole('navigation').getByText('Подпись и шифрование').click();
      const zone = page.getByText('Переместите файлы сюда');
      await zone.waitFor();
      const seen = watch(page, [wholeList(count)]);
      await dropFiles(zone, [folder]);
      return (await seen)[0]!;
    };
    tell(`add ${ADDED} files to a tab`, await openSignTab(many, ADDED));
    await page.keyboard.press('Control+W');

    const folder = manyFiles(join(station.home, 'Акты'), SIGNED);
    await openSignTab(folder, SIGNED);
    await visible('switch', 'Подписать').click();
    await page.getByPlaceholder('Выбрать сертификаты').fill('Ёлкина');
    await page.getByRole('option').filter({ hasText: 'Ёлкина' }).click();
    await visible('button', 'Выполнить').click();
    await visible('button', 'Подтверждаю').waitFor();
    const start = performance.now();
    await visible('button', 'Подтверждаю').click();
    await page.getByRole('heading', { level: 1, name: 'Операция выполнена успешно' }).waitFor();
    const own = performance.now() - start;
    tell(`sign ${SIGNED} files of 10 KB`, own);

    const { ivan } = testWorld();
    const signer = ['-signer', ivan.certificateFile, '-inkey', ivan.keyFile];
    const begin = performance.now();
    for (let i = 0; i < SIGNED; i++) {
      const file = fileOf(folder, i);
      openssl(['cms', '-sign', '-binary', '-in', file, '-outform', 'DER', '-out', `${file}.p7s`, ...signer]);
    }
    const other = performance.now() - begin;
    tell('the same by openssl, started for each file', other, `${(other / own).toFixed(1)} times as long`);
  } finally {
    await station.end();
  }
}
