/*
 * Runs the functions that write, read and remove letter files against real folders on disk. Most
 * checks compare the relative path that a write returns, then read the content back through it.
 * The tests share these folders and depend on their order: numbered names such as "(1)" need a
 * month folder without earlier files, and the last test expects letters left by the first.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { DEFAULT_ATTACHMENTS_DIR, DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import {
  attachRelativePathFromFullPath,
  cleanEmptyMessagesFolders,
  readAttachContent,
  readMessageContent,
  removeMessagesFiles,
  writeAttachIntoFile,
  writeMessageIntoFile,
} from '.';

const LETTER = {
  accountEmail: 'anna@b.ru',
  // Already April in Moscow.
  date: '2024-03-31T22:30:00.000Z',
  UID: 1234,
  messageId: '<x/y.z>',
};
const bytes = (text: string) => Buffer.from(text);
const month = (...rest: string[]) => join('anna@b.ru', '2024', '04', ...rest);

// The month's folder follows local time: 22:30 UTC on 31 March is 01:30 on 1 April here, hence
// "04". In UTC it would be "03".
beforeAll(() => void (process.env.TZ = 'Europe/Moscow'));
afterAll(() => void delete process.env.TZ);
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

it('files a letter by account, month, number and Message-ID, each under a name of its own', async () => {
  // All four writes start at once, so either of the two equal letters may get "(1)". Therefore the
  // paths are sorted, and each content is compared by its own index.
  const names = [LETTER, LETTER, { ...LETTER, UID: 0 }, { ...LETTER, UID: null, messageId: '../..' }].map(
    async (letter, index) => [await writeMessageIntoFile(bytes(`${index}`), letter), index],
  );
  const stored = await Promise.all(names);
  expect(stored.map(([path]) => path).sort()).toEqual(
    ['0--x-y.z-.eml', '1234--x-y.z- (1).eml', '1234--x-y.z-.eml', 'local-..-...eml'].map((name) =>
      month(name),
    ),
  );
  for (const [path, index] of stored)
    expect(Buffer.from(await readMessageContent(String(path))).toString()).toBe(String(index));
});

it.each([
  ['отчёт.tar.gz', 'отчёт.tar.gz', 'отчёт(1).tar.gz'],
  ['a:b.pdf', 'a-b.pdf', 'a-b(1).pdf'],
  ['..', '--', '--(1)'],
  ['c/d.pdf', 'c-d.pdf', 'c-d(1).pdf'],
  ['', 'data.bin', 'data(1).bin'],
])('files an attachment named "%s" as %s, the next one as %s', async (filename, first, second) => {
  const content = bytes(filename).toString('base64');
  expect(await writeAttachIntoFile({ filename, content }, LETTER)).toBe(month('1234', first));
  const path = await writeAttachIntoFile({ filename, content }, LETTER);
  expect(path).toBe(month('1234', second));
  expect(await readAttachContent(path)).toBe(content);
  expect(attachRelativePathFromFullPath(join(DEFAULT_ATTACHMENTS_DIR, path))).toBe(path);
});

it('writes nothing without an account and reads nothing outside its folders', async () => {
  expect(await writeMessageIntoFile(bytes('a'), { ...LETTER, accountEmail: null })).toBe('');
  // The file really exists, so the empty result below cannot come from a missing one.
  writeFileSync(join(DEFAULT_MESSAGES_DIR, '..', 'outside'), 'text');
  expect(await readMessageContent('../outside')).toHaveLength(0);
  expect(attachRelativePathFromFullPath(`${DEFAULT_ATTACHMENTS_DIR}-other${sep}a`)).toBe('');
});

it('clears empty folders away while letters arrive, and loses none', async () => {
  const old = await writeMessageIntoFile(bytes('old'), { ...LETTER, date: '2019-01-01T00:00:00Z' });
  // Empty entries are skipped and a missing file is only logged, so the loop still reaches the old
  // letter and leaves its folders empty.
  await removeMessagesFiles(['', null, 'no such file', old]);
  let isOver = false;
  const cleaning = (async () => {
    while (!isOver) await cleanEmptyMessagesFolders();
  })();
  const paths: string[] = [];
  for (let number = 0; number < 150; number++) {
    const path = await writeMessageIntoFile(bytes(`${number}`), { ...LETTER, accountEmail: 'busy@b.ru' });
    paths.push(path);
    // Each odd number deletes the two latest letters, so the folder keeps becoming empty and the
    // cleaning may remove it just before the next write.
    if (number % 2) await removeMessagesFiles(paths.splice(0));
  }
  isOver = true;
  await cleaning;
  expect(paths).not.toContain('');
  await removeMessagesFiles(paths);
  await cleanEmptyMessagesFolders();
  expect(existsSync(join(DEFAULT_MESSAGES_DIR, 'busy@b.ru'))).toBe(false);
  expect(existsSync(join(DEFAULT_MESSAGES_DIR, month()))).toBe(true);
  expect(existsSync(join(DEFAULT_MESSAGES_DIR, 'anna@b.ru', '2019'))).toBe(false);
});
