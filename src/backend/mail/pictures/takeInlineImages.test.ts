/*
 * Checks which stored pictures a letter is sent with, in which order, and which of them are
 * deleted on the way. Two letters and a signature hold pictures, some under the same content id,
 * to show that letters are kept apart. The store is made anew before each test, since taking
 * pictures changes it.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { aMailStore } from '../../database/mailStore.fixture';
import { takeInlineImages } from './takeInlineImages';

let store: ReturnType<typeof aMailStore>;
beforeEach(() => void (store = aMailStore()));
afterEach(() => store.dataBase.close());

it('gives the pictures that signature and text show, and removes only what the letter no longer shows', async () => {
  const { dataBase, accountId, save } = store;
  const [draft, answered] = [await save(), await save()];
  const content = (text: string) => Buffer.from(text).toString('base64');
  const add = (previewId: number, contentId: string | undefined, text: string) =>
    dataBase.saveAttachment(
      { previewId, contentId, filename: 'a.png', content: content(text), size: 1 },
      false,
    );
  await add(draft, 'знак@mail', 'own');
  // Both letters have an "old" that the text does not show, but only the one of the draft may be
  // deleted.
  await add(draft, 'old', 'old');
  await add(draft, undefined, 'a file');
  await add(answered, 'old', 'of the other letter');
  await add(answered, 'logo', 'quoted');
  const sign = { contentId: 's', name: 's.png', content: content('signature'), size: 1 };
  dataBase.saveSignInlineAttach({ ...sign, mailAccountId: accountId, signId: '1' });

  // The generator does nothing until it is read, deletions included, so it is spread into an array
  // at once. No picture is stored for "gone", which is skipped without an error.
  const taken = (...messageCids: string[]) =>
    [...takeInlineImages(dataBase, { signCids: ['s', 'gone'], messageCids, msgId: draft })].map((image) => [
      image.contentId,
      Buffer.from(image.content, 'base64').toString(),
    ]);
  // A percent-encoded address must still find the picture stored under the plain id.
  const address = encodeURIComponent('знак@mail');
  // Signature pictures come first, then the others in the order in which the text names them.
  expect(taken(`logo?letter=${answered}`, 'gone', address)).toEqual([
    ['s', 'signature'],
    // The id of the letter is added, because two letters may both have a "logo".
    [`${answered}.logo`, 'quoted'],
    ['знак@mail', 'own'],
  ]);
  // Without the letter's id, no image of another letter may be found: a sender could guess its name.
  expect(taken('logo', address)).toEqual([
    ['s', 'signature'],
    ['знак@mail', 'own'],
  ]);
  // The `null` is the attached file: having no content id, it cannot be shown in the text and is
  // not deleted.
  expect(dataBase.getAllMessageCids(draft)).toEqual(['знак@mail', null]);
  expect(dataBase.getAllMessageCids(answered)).toEqual(['old', 'logo']);
});
