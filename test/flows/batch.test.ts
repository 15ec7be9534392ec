import { mkdirSync, readdirSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { ProcessFileRequest } from '../../src/types/batches';
import type { PkiItem } from '../../src/types/pkiItem';
import { answersTo, askMain, callWorker, listen } from './requests';
import { waitFor, Workstation } from './workstation';

let station: Workstation;
let page: Page;
let signCert: PkiItem;
beforeEach(async () => {
  station = new Workstation();
  page = await station.start();
  await callWorker(page, 'certificateRequest', {
    certificateRequests: { '2_5_4_3': 'Мария' },
    CRKeyParametres: { digitalSignature: true, keyEncipherment: true },
    selfSigned: true,
  });
  [signCert] = (await callWorker(page, 'getCerts', true)).data as [PkiItem];
});
afterEach(() => station.end());

const CHANNELS = ['processFile::1', 'processFile::2', 'processFile::3', 'processFile::result1'];

/** Requests to sign a small file, a missing one, and a large one that takes a while. */
function aBatch(largeSize = 100_000_000): ProcessFileRequest[] {
  const folder = join(station.home, 'Документы');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'малый.txt'), 'x');
  writeFileSync(join(folder, 'большой.mp4'), '');
  truncateSync(join(folder, 'большой.mp4'), largeSize);
  return ['малый.txt', 'нет.txt', 'большой.mp4'].map((name, i) => ({
    filePath: join(folder, name),
    callbackChannel: String(i + 1),
    tmpDirName: 'batch1',
    processOperations: { sign: true },
    signCert,
    signParams: { signType: 'detached', settingsCMS: {} },
    encryptParams: {},
  }));
}

const encrypting = (requests: readonly ProcessFileRequest[]): ProcessFileRequest[] =>
  requests.map((request) => ({
    ...request,
    processOperations: { encrypt: true },
    encryptCerts: [signCert],
  }));

const contents = (): string[] => readdirSync(join(station.home, 'Документы')).sort();

it('signs a batch, tells of each file and then of all, and asks before it quits meanwhile', async () => {
  const heard = await listen(page, ...CHANNELS, 'quitQuestion');
  const answers = answersTo(page, [['processFile', aBatch()]]);
  await waitFor(() => contents().includes('малый.txt.sig'), 'the first file');
  // Pause the worker until the program is asked to quit, or else the large file may already be signed.
  const worker = station.worker('Backend');
  process.kill(worker, 'SIGSTOP');
  await askMain(page, 'quit');
  process.kill(worker, 'SIGCONT');
  const [[answer] = []] = await answers;
  expect(Object.keys(answer!).sort()).toEqual(['callId', 'functionName']);
  const messages = await heard();
  expect(Object.fromEntries(messages)).toMatchObject({
    [CHANNELS[0]!]: { data: [{ name: 'малый.txt.sig' }, {}] },
    [CHANNELS[1]!]: { errorMsgs: [{}] },
    [CHANNELS[2]!]: { data: [{ name: 'большой.mp4.sig' }, {}] },
    [CHANNELS[3]!]: { resultStatus: 'Операция выполнена с ошибками' },
    quitQuestion: true,
  });
  expect(messages).toHaveLength(5);
  expect(messages.at(-1)![0]).toBe(CHANNELS[3]);
  // The dialog is still open. It now says that the work is done.
  await page.getByRole('dialog').getByText('Операция завершена. Выйти из приложения?').waitFor();
  await page.getByRole('button', { name: 'Выйти' }).click();
  await station.hasEnded();
});

it('tells whoever waits when the worker is killed in the middle of a batch', async () => {
  const heard = await listen(page, ...CHANNELS);
  const requests = encrypting(aBatch(3_000_000_000));
  const answers = answersTo(page, [['processFile', requests]]);
  await waitFor(async () => (await heard()).length > 0, 'the first file');
  await waitFor(() => contents().some((name) => name.endsWith('.part')), 'the first bytes');
  process.kill(station.worker('Backend'), 'SIGKILL');
  expect(await answers).toMatchObject([
    [{ errorMsgs: [{ title: 'Операция прервана: фоновый процесс завершился' }] }],
  ]);
  expect((await heard()).map(([name]) => name)).not.toContain(CHANNELS[3]);
  expect(contents().filter((name) => name.endsWith('.enc'))).toEqual(['малый.txt.enc']);
  // The next batch deletes the partial file of the interrupted one.
  await answersTo(page, [['processFile', requests.slice(0, 1)]]);
  expect(contents().filter((name) => name.startsWith('.'))).toEqual([]);
  await quits();
});

it('begins no further file when the page has crashed, and says so in the new one', async () => {
  const large = aBatch().at(-1)!;
  const signed = () => contents().filter((name) => name.endsWith('.sig'));
  // Requests for the same file run one after another, so most of them are still waiting when the page crashes.
  void answersTo(page, [['processFile', Array.from({ length: 100 }, () => large)]]).catch(() => {});
  await waitFor(() => signed().length > 0, 'the first file');
  const session = await page.context().newCDPSession(page);
  await session.send('Page.crash').catch(() => {});
  page = await station.pageAgain('index.html');
  await page.getByRole('button', { name: 'События: новых 1' }).click();
  const notice = page.getByRole('listitem').filter({ hasText: 'Обработка файлов остановлена' });
  await notice.getByText('перечислено в журнале').waitFor();
  // The program quits without a question once the current file is done.
  await waitFor(async () => {
    void askMain(page, 'quit').catch(() => {});
    await page.waitForTimeout(300).catch(() => {});
    return station.processes().length === 0;
  }, 'the end of the work');
  expect(signed().length).toBeLessThan(50);
});

it('leaves nothing half-written when the user quits all the same', async () => {
  const requests = encrypting(aBatch(3_000_000_000));
  // The page closes before it receives the answer.
  void answersTo(page, [['processFile', requests]]).catch(() => {});
  await waitFor(() => contents().some((name) => name.endsWith('.part')), 'the first bytes');
  await askMain(page, 'quit', true).catch(() => {});
  await station.hasEnded();
  expect(contents().filter((name) => name !== 'малый.txt.enc')).toEqual(['большой.mp4', 'малый.txt']);
});

/** Checks that the program quits without a question, which means that no work is running. */
async function quits(): Promise<void> {
  // The page closes before it receives the answer.
  await askMain(page, 'quit').catch(() => {});
  await station.hasEnded();
}
