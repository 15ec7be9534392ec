import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { aMailStore } from '../../src/backend/database/mailStore.fixture';
import { addLetterToCid } from '../../src/shared/mail/cidAddress';
import { inlineImages } from './inlineImages';

let store: ReturnType<typeof aMailStore>;
beforeEach(() => void (store = aMailStore()));
afterEach(() => store.dataBase.close());

const base64 = (text: string) => Buffer.from(text).toString('base64');
const aPicture = (previewId: number, contentId: string, text: string) => ({
  ...{ previewId, contentId, filename: 'image.png', content: base64(text), size: text.length },
});

it('shows the picture of the letter that asks, whatever other letters call theirs', async () => {
  const { dataBase, save } = store;
  const [one, two, none] = [await save(), await save(), await save()];
  await dataBase.saveAttachment(aPicture(one, 'logo', 'one'), false);
  await dataBase.saveAttachment(aPicture(two, 'logo', 'two'), false);
  await dataBase.saveAttachment(aPicture(two, 'знак №1?', 'sign'), false);
  const find = inlineImages(dataBase, async () => []);
  const shown = async (address: string) => (await find(address))?.toString();
  expect(await shown(addLetterToCid('cid:logo', two))).toBe('two');
  expect(await shown(addLetterToCid('cid:logo', none))).toBeUndefined();
  // Both letters have a "logo", so an address without a letter id finds neither.
  expect(await shown('cid:logo')).toBeUndefined();
  expect(await shown(addLetterToCid(`cid:${encodeURIComponent('знак №1?')}`, two))).toBe('sign');
  expect(await shown('https://b.ru/logo')).toBeUndefined();
});

it('has the attachments of a letter read once for all its pictures', async () => {
  const { dataBase, save } = store;
  const id = await save();
  // Rows with empty content count as not found, which makes the search go on to the reader.
  for (const cid of ['a', 'b'])
    await dataBase.saveAttachment({ ...aPicture(id, cid, ''), content: '' }, true);
  const read = vi.fn(async () => {
    await dataBase.deleteAttachmentsAsync(id);
    for (const cid of ['a', 'b']) await dataBase.saveAttachment(aPicture(id, cid, `plain ${cid}`), true);
    return dataBase.getMessageAttachments(id);
  });
  const find = inlineImages(dataBase, read);
  // The three searches start before the first read has ended, so "a" and "b" wait for the same
  // promise. The third has no letter id and gives up without reading.
  const shown = await Promise.all([
    find(addLetterToCid('cid:a', id)),
    find(addLetterToCid('cid:b', id)),
    find('cid:b'),
  ]);
  expect(shown.map((bytes) => bytes?.toString())).toEqual(['plain a', 'plain b', undefined]);
  expect(read).toHaveBeenCalledTimes(1);
});

it('shows pictures of an encrypted letter, which only the worker has', async () => {
  const { dataBase, save } = store;
  const id = await save();
  const picture = { ...aPicture(id, 'logo', 'plain'), id: 1 };
  const find = inlineImages(dataBase, async (letter) => (letter === id ? [picture] : []));
  expect((await find(addLetterToCid('cid:logo', id)))?.toString()).toBe('plain');
  // For another letter the reader returns an empty list, and the second look into the database
  // finds nothing either.
  expect(await find(addLetterToCid('cid:logo', id + 1))).toBeUndefined();
});
