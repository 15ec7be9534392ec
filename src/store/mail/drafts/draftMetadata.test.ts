/*
 * Checks how metadata stored beside drafts is pruned, replaced and found again. The user parameter
 * and the letter table live in memory here: saving and deleting rewrite the parameter, while the
 * table decides which drafts still exist.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { loadDraftMetadata, deleteDraftMetadata, saveDraftMetadata } from './draftMetadata';

let param: string | undefined;
/** Message-IDs of the stored letters, by row id. */
let letters: Record<number, string> = {};
vi.mock('../../requests/userParams', () => ({
  loadUserParam: () => Promise.resolve(param),
  saveUserParam: (_: string, value: string) => Promise.resolve(void (param = value)),
}));
vi.mock('../../requests/database', () => ({
  queryDatabase: (_: string, [ids, names]: [string, string]) =>
    Promise.resolve(
      Object.entries(letters)
        .map(([id, messageId]) => ({ id: Number(id), messageId }))
        .filter(({ id, messageId }) =>
          [JSON.parse(ids), JSON.parse(names)].flat().some((one) => one === id || one === messageId),
        ),
    ),
}));
beforeEach(() => {
  param = undefined;
  letters = {};
});

const draft = (id: number, Message_ID = `${id}@b.ru`) => ({ id, Message_ID });
const secret = { protection: { sign: true, encrypt: true } };

it('keeps what belongs to a draft for as long as it is there, and no longer', async () => {
  // Only odd ids have a stored letter. Saving note 201 exceeds the limit of 200, so the notes of
  // 2, 4 and so on up to 200 are dropped and 101 remain.
  for (let id = 1; id <= 300; id++) {
    if (id % 2) letters[id] = `${id}@b.ru`;
    await saveDraftMetadata(draft(id), secret);
  }
  expect(await loadDraftMetadata(draft(1))).toMatchObject(secret);
  expect(await loadDraftMetadata(draft(2))).toEqual({});
  await saveDraftMetadata(draft(301, '1@b.ru'), { ...secret, quotedIds: [7] }, draft(1, '1@b.ru'));
  await deleteDraftMetadata(draft(301, '1@b.ru'));
  expect(await loadDraftMetadata(draft(1))).toEqual({});
});

it('never takes the encryption from a draft that has got another row, or that was copied', async () => {
  const whole = { ...secret, quotedIds: [7] };
  letters = { 1: 'a@b.ru', 2: 'a@b.ru' };
  await saveDraftMetadata(draft(1, 'a@b.ru'), whole);
  const ofCopy = await loadDraftMetadata(draft(2, 'a@b.ru'));
  // Row 1 still exists, so its note may belong to another letter. The copy in row 2 therefore gets
  // the encryption but not the quoted ids.
  expect([ofCopy.quotedIds, ofCopy.protection?.encrypt]).toEqual([undefined, true]);
  letters = { 3: 'a@b.ru' };
  expect(await loadDraftMetadata(draft(3, 'a@b.ru'))).toMatchObject(whole);
});
