/*
 * Checks writing, reading, the search for the newest file and the export against real files in
 * temporary folders. Lines come from JournalWriter, or are written by hand where a test needs
 * damaged or older text. They are then read back through readJournalFile and journalEntries, or
 * compared as raw lines. The tests share no files, because newFile makes a new folder on each
 * call; several of them rely on this when they list the folder to see which follow-up files exist.
 */
import { execFile } from 'node:child_process';
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { expect, it } from 'vitest';
import { buildBundle } from '../../../test/buildBundle';
import { SECTION } from '../../constants/sections';
import { journalEntries } from '../../shared/text/journalEntries';
import type { JournalEntry } from '../../types/journal';
import { JournalWriter } from './JournalWriter';
import { getLastJournalFilename } from './lastJournalFile';
import { readJournalFile, readJournalPart } from './readJournalFile';
import { saveEntriesToFile } from './saveEntriesToFile';

const newFile = () => join(mkdtempSync(join(tmpdir(), 'log-')), 'quorvex.log');
/**
 * Keeps the steps in their order of arrival and takes the last one as the full list. Without data
 * there are no steps, and the list is empty.
 */
const read = async (file: string) => {
  const { data, errorMsg } = await readJournalFile(file);
  const steps: JournalEntry[][] = [];
  if (data) {
    for await (const { entries } of journalEntries(data, readJournalPart)) steps.push(entries);
  }
  return { entries: steps.at(-1) ?? [], steps, errorMsg };
};
/**
 * The slice drops what follows the last line end, which is an empty string if the file ends with a
 * complete line.
 */
const linesIn = (file: string) => readFileSync(file, 'utf8').split('\n').slice(0, -1);

it('keeps every line of three processes that write across the size limit', async () => {
  const file = newFile();
  const program = await buildBundle(join(import.meta.dirname, 'writeLines.fixture.ts'));
  const write = (name: string) => promisify(execFile)(process.execPath, [program, file, name, '3000']);
  await Promise.all(['main', 'backend', 'mailer'].map(write));
  rmSync(dirname(program), { recursive: true });

  const paths = readdirSync(dirname(file)).map((name) => join(dirname(file), name));
  // The 9000 lines have 29 bytes each besides process name and number, about 345,000 bytes
  // together. Five files of 65,536 bytes cannot hold them, so there must be at least six.
  expect(paths.length).toBeGreaterThan(5);
  const journals = await Promise.all(paths.map(read));
  expect(journals.filter(({ errorMsg }) => errorMsg)).toEqual([]);
  const titles = journals.flatMap(({ entries }) => entries.map(({ title }) => title));
  expect(titles).toHaveLength(9000);
  // The length shows that no line was lost, and the set that none was written twice in place of
  // another.
  expect(new Set(titles).size).toBe(9000);
  // Checking the room and writing are two steps without a lock. Processes that pass the check
  // together may exceed the limit by a few lines, each shorter than 100 bytes.
  for (const path of paths) expect(statSync(path).size).toBeLessThan(65536 + 3 * 100);
});

it('writes the filled fields in their order, and errors alone at the level "error"', () => {
  const file = newFile();
  const journal = new JournalWriter(file);
  const record = {
    title: 'Файл подписан',
    text: 'a\nb',
    timestamp: '2024-05-06 07:08:09',
    service: SECTION.documents,
  };
  journal.info(record);
  // The writer asks for the settings before each line, so the new level already applies to the
  // next call, which leaves no line.
  journal.findSettings = () => ({ maxsize: 64, level: 'error' });
  journal.info(record);
  journal.error({ ...record, certificate: 'CN=Анна', operation: 'Подпись' });
  expect(linesIn(file)).toEqual([
    '{"timestamp":"2024-05-06 07:08:09","level":"INFO","service":"Документы","title":"Файл подписан","text":"a\\nb"}',
    '{"timestamp":"2024-05-06 07:08:09","level":"ERROR","service":"Документы","operation":"Подпись","title":"Файл подписан","text":"a\\nb","certificate":"CN=Анна"}',
  ]);
});

it.each([
  ['no stored settings', undefined, 64_000],
  ['64 kilobytes', { maxsize: 64 }, 65_536],
])('with %s goes on in the next file at the limit', (_, settings, limit) => {
  const file = newFile();
  const journal = new JournalWriter(file, () => settings);
  const [line] = (journal.info({ title: '' }), linesIn(file));
  // An entry with an empty title takes 28 bytes with its line end. Subtracting it twice, for the
  // first line and for the frame of the second, leaves 63,944 characters at a limit of 64,000, and
  // the file becomes exactly full.
  const room = limit - 2 * (line!.length + 1);
  journal.info({ title: 'x'.repeat(room) });
  expect(statSync(file).size).toBe(limit);
  journal.info({ title: 'next' });
  expect(readdirSync(dirname(file))).toEqual(['quorvex.1.log', 'quorvex.log']);
  // A new writer knows no file number. It must find file 1 in the folder and append there, not
  // return to the full first file.
  new JournalWriter(file, () => settings).info({ title: 'after a restart' });
  expect(linesIn(file.replace('.log', '.1.log'))).toHaveLength(2);
});

it('reads a damaged journal up to the damage, and writes on in a new file', async () => {
  const file = newFile();
  const journal = new JournalWriter(file);
  for (const title of ['a', 'b']) journal.info({ title });
  // The fragment has no line end. The running writer notices this from the last byte of the file,
  // without parsing the lines again.
  appendFileSync(file, '{"title":"tor');
  journal.info({ title: 'c' });
  const { entries, errorMsg } = await read(file);
  expect(entries).toMatchObject([
    { id: '0', title: 'a', level: 'INFO' },
    { id: '1', title: 'b' },
  ]);
  expect(errorMsg).toMatchObject({
    title: 'Ошибка чтения журнала',
    text: expect.stringMatching(/^readJournalFile: /),
  });
  expect(linesIn(file.replace('.log', '.1.log'))).toHaveLength(1);
});

it('does not go on behind a line that an earlier version has torn, where nobody would see it', () => {
  const file = newFile();
  // All line ends are present here, so the last byte shows nothing. Only the parsing at the first
  // write of a new writer finds the second line damaged.
  writeFileSync(file, '{"title":"a"}\r\n{"title":"tor{"title":"b"}\r\n{"title":"c"}\r\n');
  // The first writer creates file 1. The second finds that file whole and must continue it, or a
  // third file would appear.
  for (const title of ['d', 'e']) new JournalWriter(file).info({ title });
  expect(linesIn(file.replace('.log', '.1.log'))).toHaveLength(2);
  expect(readdirSync(dirname(file))).toHaveLength(2);
});

it('goes on in a new file when it may not write the present one', () => {
  const file = newFile();
  const journal = new JournalWriter(file);
  // A folder in the place of the file: not even the administrator can write to it.
  mkdirSync(file);
  // The first line is refused once and moves to file 1. The second goes there directly, because
  // the writer remembers the number.
  for (const title of ['a', 'b']) journal.info({ title });
  expect(linesIn(file.replace('.log', '.1.log'))).toHaveLength(2);
});

it('gives the newest entries of a large journal at once, then all, numbered by their lines', async () => {
  const file = newFile();
  const line = (number: number) => `${JSON.stringify({ title: `Файл ${number}`, text: 'я'.repeat(99) })}\r\n`;
  // With about 1.2 MB this line exceeds the block size of 512 KB, so the reader has to join blocks
  // and readJournalPart has to double its range until a complete line fits.
  const long = `${JSON.stringify({ title: 'длинная', text: 'я'.repeat(600_000) })}\n`;
  const lines = Array.from({ length: 9000 }, (_, number) => (number === 4000 ? long : line(number)));
  // The empty line at the start takes number 0 but gives no entry. The entry at index 0 therefore
  // has id 1, and the last one id 9000.
  writeFileSync(file, `\n${lines.join('')}`);
  const { entries, steps } = await read(file);
  expect(steps.length).toBeGreaterThan(3);
  expect(steps[0]!.at(-1)).toMatchObject({ id: '9000', title: 'Файл 8999' });
  expect(entries.map(({ id }) => id)).toEqual(lines.map((_, number) => String(number + 1)));
  expect(entries[4000]!.title).toBe('длинная');
});

it('gives texts also where an earlier version has noted a failure whole', async () => {
  const file = newFile();
  writeFileSync(file, '{"title":{"code":5},"text":null,"service":7}\n');
  // An object becomes its JSON text and a number its digits, while null counts as a missing field.
  expect((await read(file)).entries).toEqual([{ id: '0', title: '{"code":5}', service: '7' }]);
});

it('says why there is nothing to read', async () => {
  const { entries, errorMsg } = await read('/none');
  expect([entries, errorMsg?.title]).toEqual([[], 'Не удалось прочитать журнал']);
});

it('finds the file changed last, and says when there is none', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'log-'));
  await expect(getLastJournalFilename(folder)).rejects.toThrow('Не найден файл журнала');
  for (const [name, time] of [
    ['a.log', 5],
    ['b.log', 9],
    ['c.log', 9],
  ] as const) {
    writeFileSync(join(folder, name), '');
    utimesSync(join(folder, name), time, time);
  }
  // Two files share the newest time, and the first of them in the listing wins.
  expect(await getLastJournalFilename(folder)).toBe(join(folder, 'b.log'));
});

it('exports chosen lines in the order of the file', async () => {
  const [originFilepath, filepath] = [newFile(), newFile()];
  writeFileSync(originFilepath, 'zero\r\none\ntwo\nthree\n');
  const exported = async (...entries: string[]) =>
    readFileSync(await saveEntriesToFile({ entries, originFilepath, filepath }), 'utf8');
  // The repeated id counts once, and the carriage return after "zero" is not exported.
  expect(await exported('2', '0', '2')).toBe('zero\ntwo\n');
  expect(await exported()).toBe('');
  await expect(exported('2', '9'), 'a line that is gone').rejects.toThrow('откройте его заново');
  await expect(saveEntriesToFile({ entries: ['1'], originFilepath: '/none', filepath })).rejects.toThrow(
    'ENOENT',
  );
});
