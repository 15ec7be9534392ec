/*
 * Runs the vCard handlers on the program's own database and on files, with a mocked save dialog
 * and the worker's two functions called in this process. The steps build on each other: the
 * address book exported to `saved.vcf` is imported later.
 */
import { existsSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { contactFunctions } from '../../src/backend/backendDriver/functions/contacts';
import { openDataFolder } from '../../src/backend/dataFolder';
import { logger } from '../../src/backend/journal';
import { dataBase } from '../../src/backend/singletons';
import { TEMP_DIR } from '../../src/constants/paths';
import type { Application } from '../Application';
import { vCardHandlers } from './vCards';

it('writes cards where the user wants them or for a letter, and reads them', async () => {
  await openDataFolder();
  const chooseSavePath = vi.fn<(dialog: { startPath?: string }) => Promise<string | undefined>>();
  const router = {
    // A rejection becomes an answer with `errorMsgs`, the form in which the handlers look for a
    // worker's failure.
    callBackendApiFromMain: (name: 'readVCardFile' | 'writeVCardFile', params: never) =>
      Promise.resolve(contactFunctions[name](params)).catch((error: unknown) => ({ errorMsgs: [error] })),
  };
  const handlers = vCardHandlers({ shell: { chooseSavePath }, router } as unknown as Application);
  const told = vi.spyOn(logger, 'info');
  // `splice(0)` empties the recorded calls, so each check sees only the titles logged since the
  // previous one.
  const titles = () => told.mock.calls.splice(0).map(([record]) => record.title);
  dataBase.saveLocalContacts([{ name: '../Анна' }, { email: 'olga@x', emailArr: [{ value: 'olga@x' }] }]);
  dataBase.putContactsIntoGroup([1, 2], 0);

  const path = join(tmpdir(), 'saved.vcf');
  // Only the first dialog is cancelled. Later ones give the same path, so the address book
  // replaces the single contact's file.
  chooseSavePath.mockResolvedValueOnce(undefined).mockResolvedValue(path);
  expect(await handlers.exportvCard({ ids: ['1.local', '2.local'] })).toBeUndefined();
  expect(await handlers.exportvCard({ ids: ['2.local'] })).toBe(path);
  expect(await handlers.exportAddressBookTovCard({ idAddressBook: 0, nameAddressBook: 'Моя/книга' })).toBe(
    path,
  );
  // Two contacts get the general name, a nameless one the part of its address before the @, and a
  // slash becomes a dash.
  expect(chooseSavePath.mock.calls.map(([{ startPath }]) => startPath)).toEqual([
    'abook.vcf',
    'olga.vcf',
    'Моя-книга.vcf',
  ]);
  // The address book export logs no title.
  expect(titles()).toEqual(['Экспорт отменен', 'Экспортирован 1 контакт']);

  const [first, second] = await Promise.all(
    ['1.local', '1.local'].map((id) => handlers.exportvCard({ ids: [id], createTmpFile: true })),
  );
  expect(first).not.toBe(second);
  expect([dirname(dirname(first!)), existsSync(first!)]).toEqual([TEMP_DIR, true]);
  expect(readFileSync(second!, 'utf8')).toContain('FN:../Анна');
  // Drops the titles of both temporary exports before the import is checked.
  titles();

  const request = { id: 0, fullRoute: '/mail' };
  const { errorMsgs } = await handlers.importFromvCard({ ...request, path });
  const title = 'Импортировано 2 контакта из 2.\r\nНайден 1 контакт со схожими данными.';
  expect([titles(), errorMsgs]).toMatchObject([[title], [{ title, service: 'Почта' }]]);
  await expect(handlers.importFromvCard({ ...request, path: `${path}.gone` })).rejects.toMatchObject([
    { title: 'Не удалось импортировать контакт' },
  ]);
  await expect(handlers.exportvCard({ ids: ['99.local'] })).rejects.toMatchObject({ service: 'Контакты' });
});
