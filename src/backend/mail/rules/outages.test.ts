/*
 * Checks what becomes of rule actions that fail for a while: moving, answering, forwarding and
 * saving attachments. The tests break the mail server, the delivery service or a folder, call
 * `synchronize`, then repair it or let time pass with `later` and synchronize again. What the
 * window would be told is collected in `pushed`, and `told` picks the error texts out of it.
 * Waiting moves and letters to send are counted as rows of `RuleRetry`.
 */
import { mkdirSync, mkdtempSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { MailError } from '../../../../platform/mail/connection/MailError';
import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { ONE_DAY } from '../../../constants';
import type { RuleCondition } from '../../../types/mailRules';
import type { CommonPushes } from '../../../types/messages';
import { dataBase } from '../../singletons';
import { inFolder } from '../sending/senders.fixture';
import { aRule, useRules, withFiles } from './rules.fixture';

/**
 * `vi.mock` is lifted above the imports, so the array its factory uses has to be created up there
 * too.
 */
const pushed = vi.hoisted(() => [] as [string, unknown][]);
vi.mock('../../channel/workerMessages', () => ({
  sendMessageToRenderer: (name: string, data: unknown) => void pushed.push([name, data]),
}));
const told = () =>
  pushed.flatMap(([name, data]) =>
    name === 'routeErrors' ? (data as CommonPushes['routeErrors']).errors.map(({ text }) => text) : [],
  );

const { people, service, setRules, write, synchronize, sent } = useRules(pushed);
let anna: (typeof people)['anna'];
beforeAll(() => void ({ anna } = people));

/** Moves the time ahead. Attachment saves are retried by `performance.now()`, and actions noted in the database by the clock. */
let ahead = 0;
/**
 * Taken before the spy is set, otherwise the replacement would call itself without end. `ahead` is
 * not reset between tests, so this clock never jumps back.
 */
const sinceStart = performance.now.bind(performance);
beforeEach(() => void vi.spyOn(performance, 'now').mockImplementation(() => sinceStart() + ahead));
/**
 * Each call adds six minutes for attachment saves. The system clock stays as it is, so the noted
 * actions are made due by setting `notBefore` to 0.
 */
const later = () => {
  ahead += 6 * 60_000;
  dataBase.run('UPDATE RuleRetry SET notBefore = 0');
};

/**
 * Sorted, so that the expectations do not depend on the order in which letters were stored.
 */
const subjectsIn = async (folder: string) =>
  (await inFolder(anna, folder)).stored.map(({ subject }) => subject).sort();

it('moves later on what a server did not move, unless the user has done so himself', async () => {
  const { Archive, Trash } = anna.folders;
  setRules(anna, { moveTo: true, moveToFolderId: Archive });
  // Replaced on the prototype, so it applies to whichever session the program opens.
  const away = vi
    .spyOn(IMAPSession.prototype, 'moveManyAsync')
    .mockRejectedValue(new MailError('connection', 'Нет соединения'));
  for (const subject of ['Left', 'Filed']) await write(['anna@office.ru'], subject);
  await synchronize();
  expect(await subjectsIn('Archive')).toEqual([]);
  // Two letters failed for the same cause, and the user is told once.
  expect(told()).toEqual([
    'Через несколько минут программа попробует ещё раз. Ошибка при перемещении письма. Нет соединения',
  ]);
  away.mockRestore();
  const filed = (await inFolder(anna, 'INBOX')).stored.find(({ subject }) => subject === 'Filed')!;
  // Stands for the user filing the letter by hand. It is no longer in the folder noted for the
  // retry, so the rule must leave it in Trash.
  await dataBase.moveMessages([{ previewId: filed.id }], { folderId: Trash, makeLocal: true });
  later();
  await synchronize();
  expect([await subjectsIn('Archive'), await subjectsIn('Trash')]).toEqual([['Left'], ['Filed']]);
  // The note on the letter that the user moved has to go as well, or it would be tried at each
  // synchronization.
  expect(dataBase.rows('SELECT * FROM RuleRetry')).toEqual([]);
});

// The number is the age in days at which the program stops trying.
it.each([
  ['move', 30],
  ['answer', 2],
])('tries to %s for %i days without a word, and tells when it gives up', async (action, days) => {
  const move = { moveTo: true, moveToFolderId: anna.folders.Archive };
  setRules(anna, action === 'move' ? move : { autoReply: true });
  const busy = new MailError('connection', 'Сервер занят');
  vi.spyOn(IMAPSession.prototype, 'moveManyAsync').mockRejectedValue(busy);
  await write(['anna@office.ru'], `To ${action}`);
  // Both the move and the delivery are made to fail, so the same steps serve either action.
  service.deliver = () => Promise.reject(new Error('busy'));
  const waiting = () => dataBase.rows('SELECT * FROM RuleRetry').length;
  // Backdates the first failure instead of waiting, then returns the number of messages so far and
  // of actions still noted.
  const tryAgain = async (sinceDays: number) => {
    later();
    dataBase.run('UPDATE RuleRetry SET since = ?', Date.now() - sinceDays * ONE_DAY);
    await synchronize();
    return [told().length, waiting()];
  };
  await synchronize();
  expect([told().length, waiting()]).toEqual([1, 1]);
  // For a move this is day 29: still waiting, and no second message.
  expect(await tryAgain(days - 1)).toEqual([1, 1]);
  // On day 30 the age is no longer below the limit, so the note is dropped and the user gets a
  // second message.
  expect(await tryAgain(days)).toEqual([2, 0]);
  // The first message is the note about trying again followed by the cause, so it contains the
  // last one, which is the cause alone.
  expect(told()[0]).toContain(told()[1]);
});

it('tries again later with a letter that cannot be read, and goes on with the others', async () => {
  // A condition on size makes the program ask for the size of the source, which is the call that
  // fails further down.
  const size: RuleCondition = { type: 'size', matchSeverity: '>', value: '0', contacts: [] };
  const moveTo = { moveTo: true, moveToFolderId: anna.folders.Archive };
  dataBase.setMailProcessingRules(anna.accountId, [
    aRule({ id: 'move', conditions: [size], action: moveTo }),
  ]);
  const away = vi
    .spyOn(IMAPSession.prototype, 'moveManyAsync')
    .mockRejectedValue(new MailError('connection', 'Нет соединения'));
  for (const subject of ['Damaged', 'Sound']) await write(['anna@office.ru'], subject);
  await synchronize();
  away.mockRestore();
  // Fails once, for whichever letter is read first. That is why the next check counts the moved
  // letters and does not name them.
  vi.spyOn(dataBase, 'getSourceSize').mockRejectedValueOnce(new Error('EIO'));
  later();
  await synchronize();
  // Keeps to the subjects of this test, because Archive may hold letters from the tests above.
  const moved = async () => (await subjectsIn('Archive')).filter((one) => /Damaged|Sound/.test(one ?? ''));
  expect(await moved()).toHaveLength(1);
  later();
  await synchronize();
  expect(await moved()).toEqual(['Damaged', 'Sound']);
});

it('does nothing later on with letters that their rule is no longer for', async () => {
  const { Archive, Trash } = anna.folders;
  // The rule keeps its id while its condition, recipient and folder change, so finding it by id is
  // not enough to act on an old note.
  const forSubject = (value: string, email: string, moveToFolderId: number) => {
    const conditions: RuleCondition[] = [{ type: 'subject', value, contacts: [] }];
    const forward = { autoForward: true, autoForwardRecipients: [{ email }] };
    const rule = aRule({ id: 'reused', conditions, action: { ...forward, moveTo: true, moveToFolderId } });
    dataBase.setMailProcessingRules(anna.accountId, [rule]);
  };
  forSubject('Contract', 'vera@office.ru', Archive);
  const isAway = new MailError('connection', 'Нет соединения');
  const moving = vi.spyOn(IMAPSession.prototype, 'moveManyAsync').mockRejectedValue(isAway);
  await write(['anna@office.ru'], 'Contract');
  const { deliver } = service;
  service.deliver = () => Promise.reject(new Error('try later'));
  await synchronize();
  // One row is for the move and one for the forward.
  expect(dataBase.rows('SELECT * FROM RuleRetry')).toHaveLength(2);
  moving.mockRestore();
  service.deliver = deliver;
  // Forgets what was sent so far, so that `sent` shows just what goes out under the changed rule.
  service.smtp.letters.length = 0;
  forSubject('Advertisement', 'petr@office.ru', Trash);
  later();
  await synchronize();
  expect(sent()).toEqual([]);
  expect(await subjectsIn('INBOX')).toContain('Contract');
  expect(dataBase.rows('SELECT * FROM RuleRetry')).toEqual([]);
});

it('saves attachments once their folder is back, and tells once that it is away', async () => {
  const around = mkdtempSync(join(tmpdir(), 'outages-'));
  const [missing, unmounted, former, mistyped, corrected] = [
    ...['missing', 'unmounted', 'former', 'mistyped', 'corrected'],
  ].map((name) => join(around, name));
  // "missing" and "mistyped" are not created, so saving to them fails at first.
  for (const folder of [unmounted!, former!, corrected!]) mkdirSync(folder);
  // The folder exists, but it is noted as a place where a drive belongs, and no drive is mounted
  // there.
  dataBase.run('INSERT INTO MountPoint (path) VALUES (?)', unmounted!);
  const saveTo = (folder: string) => ({ saveAttachments: true, saveAttachmentsPath: folder });
  const rules = setRules(anna, saveTo(missing!), saveTo(unmounted!), saveTo(mistyped!));
  await write(['anna@office.ru'], 'Act', ...withFiles('a.txt'));
  await synchronize();
  // Saving goes on after `synchronize` has returned, hence the polling. Three rules fail but two
  // messages are expected: one for the drive, and one shared by the two folders that do not exist.
  await expect.poll(told).toHaveLength(2);
  later();
  await synchronize();
  // Still the same two messages after a second failed attempt.
  expect(told().sort()).toEqual([
    expect.stringMatching(/попробует ещё раз. Диск с папкой .*unmounted не подключён/),
    expect.stringMatching(/попробует ещё раз. Путь для сохранения/),
  ]);
  // Files written here would be hidden as soon as the drive is mounted over the folder.
  expect(readdirSync(unmounted!)).toEqual([]);

  mkdirSync(missing!);
  dataBase.run('DELETE FROM MountPoint');
  // A save left over from a rule that no longer exists. It must be dropped without writing to its
  // folder.
  dataBase.noteAttachmentsToSave({ previewId: 1, folder: former!, idRule: 'gone', isBegun: 0 });
  const [first, second, third] = rules;
  // The third rule now names another folder, and the waiting save has to follow it there.
  dataBase.setMailProcessingRules(anna.accountId, [
    first!,
    second!,
    { ...third!, action: saveTo(corrected!) },
  ]);
  later();
  await synchronize();
  await expect
    .poll(() => [missing!, unmounted!, corrected!].map((folder) => readdirSync(folder)))
    .toEqual([['a.txt'], ['a.txt'], ['a.txt']]);
  await expect.poll(() => dataBase.getFoldersToSaveTo()).toEqual([]);
  expect(readdirSync(former!)).toEqual([]);
});

// Relies on Linux, where `/proc` is a mount point of its own. Besides answering false, the call
// notes the path in `MountPoint`, the table the test above fills by hand to make a drive count as
// missing.
it('knows a folder in whose place a drive stands', async () => {
  expect(await dataBase.isDriveUnmounted('/proc')).toBe(false);
  expect(dataBase.rows('SELECT path FROM MountPoint')).toEqual([{ path: '/proc' }]);
});
