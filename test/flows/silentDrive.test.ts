/*
 * Runs the program with a folder that can be made to stop responding, and checks that signing,
 * signature checks, mail and quitting go on without it. A preloaded library, built before the
 * start, provides the silence, and a marker file switches it on and off while the program runs.
 * The single test first fills the drive and sets up work that depends on it, then silences it,
 * starts that work and expects the same kinds of work on local files to finish. At the end the
 * program is restarted, the drive answers again, and what was held up must be completed.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ProcessFileRequest } from '../../src/types/batches';
import { mailingFrom, startMailServers } from './startMailServers';
import { answersTo, askMain, callWorker } from './requests';
import { Workstation } from './workstation';

/** The program with a network drive that can stop responding. */
class WithDrive extends Workstation {
  readonly drive = join(this.home, 'drive');

  /**
   * Adds to the environment of the base class. LD_PRELOAD is read when a process starts, so the
   * library must exist by then.
   */
  override get env(): NodeJS.ProcessEnv {
    return { ...super.env, SILENT_FOLDER: this.drive, LD_PRELOAD: join(this.home, 'silentDrive.so') };
  }

  /**
   * The marker lies beside the drive and not in it: for "home/drive" it is "home/drive.silent".
   * Being a file, it can be changed while the program runs, unlike the environment.
   */
  fallSilent(): void {
    writeFileSync(`${this.drive}.silent`, '');
  }

  /**
   * With `force`, a marker that is already gone is no error, so `afterAll` can call this in any
   * case.
   */
  answerAgain(): void {
    rmSync(`${this.drive}.silent`, { force: true });
  }
}

const station = new WithDrive();
let town: Awaited<ReturnType<typeof startMailServers>>;
let page: Page;
beforeAll(async () => {
  const source = join('test', 'flows', 'silentDrive.c');
  // `-x c` makes g++ compile the source as C. This must be done before `station.start()` below.
  execFileSync('g++', ['-x', 'c', '-shared', '-fPIC', '-o', join(station.home, 'silentDrive.so'), source]);
  for (const name of ['signed', 'new', 'done', 'attachments']) {
    mkdirSync(join(station.drive, name), { recursive: true });
  }
  [town, page] = await Promise.all([startMailServers(), station.start()]);
});
// The drive answers again first, so that no process is still held by it when the station is ended.
afterAll(async () => {
  station.answerAgain();
  await station.end();
  await town.stop();
});

/**
 * Builds a letter with one attachment. Its file name is always "a.bin", so saving two letters to
 * one folder causes a name conflict, while the content differs by subject.
 */
const letter = (to: string, subject: string) =>
  Buffer.from(
    [
      'From: Иван <ivan@office.ru>',
      `To: ${to}`,
      `Subject: ${subject}`,
      'MIME-Version: 1.0',
      'Content-Type: multipart/mixed; boundary=b',
      '',
      '--b',
      'Content-Type: text/plain',
      '',
      'text',
      '--b',
      'Content-Type: application/octet-stream',
      'Content-Disposition: attachment; filename=a.bin',
      '',
      `of ${subject}`,
      '--b--',
      '',
    ].join('\r\n'),
  );

it('a silent network drive holds up nothing but its own files, and not the end of the program', async () => {
  const local = join(station.home, 'Документы');
  for (const name of ['new', 'done']) mkdirSync(join(local, name), { recursive: true });
  const anna = await town.addAccount(page, 'anna@office.ru', 'Анна');
  const boris = await town.addAccount(page, 'boris@office.ru', 'Борис');
  // Finds the inbox by name, since its id is known only to the program, and returns the subjects
  // of up to nine letters.
  const subjectsOf = async (accountId: number) => {
    const [inbox] = (await callWorker(page, 'getAllMailFolders', accountId)).filter(
      ({ name }) => name === 'INBOX',
    );
    const asked = { accountId, folderId: inbox!.id, offset: 0, count: 9 };
    return (await callWorker(page, 'getMessages', asked)).map(({ subject }) => subject);
  };
  // Every letter to Anna has its attachments saved to the drive, so her mail depends on it. Boris
  // has no such rule.
  const action = { saveAttachments: true, saveAttachmentsPath: join(station.drive, 'attachments') };
  const conditions = [{ type: 'allIncoming', value: '', contacts: [] }] as const;
  const rule = { id: 'rule', enable: true, name: 'Вложения', conditions, action };
  await callWorker(page, 'saveMailProcessingRules', { accountId: anna, rules: [rule] });
  await callWorker(page, 'certificateRequest', {
    certificateRequests: { '2_5_4_3': 'Мария' },
    CRKeyParametres: { digitalSignature: true, keyEncipherment: true },
    selfSigned: true,
  });
  const [signCert] = (await callWorker(page, 'getCerts', true)).data!;
  // Writes the documents at once but sends the request only when the returned function is called.
  // The files can so be prepared before the silence and signed during it.
  const sign = (folder: string, count: number) => {
    const requests = Array.from({ length: count }, (_, i): ProcessFileRequest => {
      const filePath = join(folder, `${i}.txt`);
      writeFileSync(filePath, 'Договор');
      return {
        filePath,
        callbackChannel: `${folder} ${i}`,
        tmpDirName: `run${folder.length}`,
        processOperations: { sign: true },
        signCert,
        signParams: { signType: 'attached', settingsCMS: {} },
        encryptParams: {},
      };
    });
    return () => answersTo(page, [['processFile', requests]]);
  };
  const check = (folder: string) => askMain(page, 'getSignProps', { filepath: join(folder, '0.txt.sig') });

  const signed = join(station.drive, 'signed');
  await sign(signed, 20)();
  // Open a tab with the signatures. Each time the window gets the focus, it checks whether the files have changed.
  station.launch(Array.from({ length: 20 }, (_, i) => join(signed, `${i}.txt.sig`)));
  const verdicts = page.getByText(/^Подпись (не|дей)/).filter({ visible: true });
  // A few verdicts are enough to show that the tab is open and has checked signatures on the
  // drive.
  await expect.poll(() => verdicts.count()).toBeGreaterThan(5);
  const signOnDrive = sign(join(station.drive, 'new'), 20);
  const signHere = sign(local, 1);
  // One mailing reads from the drive and one from the local folder, both for the same account. The
  // first must not hold up the second.
  await callWorker(page, 'saveMailingSettings', {
    accountId: anna,
    mailingSettings: [mailingFrom(station.drive), mailingFrom(local)],
  });

  station.fallSilent();
  // Twelve checks of the open signatures pile up, none of which the drive answers.
  for (let i = 0; i < 12; i++) {
    await page.evaluate(() => window.dispatchEvent(new Event('focus')));
    await page.waitForTimeout(100);
  }
  // Properties of local files are returned even if files on the drive are requested with them.
  const [there, here] = [join(signed, '0.txt'), join(local, '0.txt')];
  // The list must have exactly one entry, the local file; the one on the drive is left out instead
  // of delaying the answer.
  expect(await callWorker(page, 'readFilesAnew', [there, here])).toMatchObject([{ path: here }]);
  // Not awaited, since these calls depend on the silent drive. Errors are ignored because the page
  // is closed before the test ends.
  void signOnDrive().catch(() => {});
  for (let i = 0; i < 20; i++) void check(signed).catch(() => {});
  await town.put('anna@office.ru', letter('anna@office.ru', 'held'));
  await callWorker(page, 'syncMail');
  // Gives the letter "held" time to arrive and its attachment time to get stuck on the drive.
  await new Promise((resolve) => setTimeout(resolve, 3000));

  // The same signing and checking as on the drive, but with local files, must finish while the
  // earlier requests still hang.
  await signHere();
  expect((await check(local)).data).toMatchObject([{ isValidSign: true }]);
  // Lies in the "new" folder of the local mailing, so it is sent to Boris and appears in his inbox
  // under its file name.
  const report = join(local, 'new', 'report');
  writeFileSync(report, 'Отчёт');
  // Set an old modification time, because the program waits before it sends recently changed files.
  utimesSync(report, 1e9, 1e9);
  await town.put('boris@office.ru', letter('boris@office.ru', 'free'));
  void callWorker(page, 'syncMail').catch(() => {});
  await expect.poll(() => subjectsOf(boris)).toEqual(expect.arrayContaining(['free', 'report']));
  await town.put('anna@office.ru', letter('anna@office.ru', 'second'));
  void callWorker(page, 'syncMail').catch(() => {});
  // Letters to Anna must be listed even though their attachments cannot be saved yet.
  await expect.poll(() => subjectsOf(anna)).toEqual(expect.arrayContaining(['held', 'second']));

  // The page closes before it receives the answer.
  await askMain(page, 'quit', true).catch(() => {});
  // The program has to end although requests to the drive are still open.
  await station.hasEnded();
  // The next start must not mistake the previous process for a running one.
  page = await station.start();
  // The new process starts and fetches mail while the drive is still silent; only then does it
  // answer again.
  await callWorker(page, 'syncMail');
  station.answerAgain();
  // The rule has saved the attachments of both letters exactly once.
  const saved = () => readdirSync(join(station.drive, 'attachments')).sort();
  // Both attachments are called "a.bin", so the second gets a number. "(" sorts before ".", which
  // puts "a(1).bin" first.
  await expect.poll(saved).toEqual(['a(1).bin', 'a.bin']);
  // The restart must not have stored "held" or "second" twice.
  expect(await subjectsOf(anna)).toHaveLength(2);
});
