/*
 * Checks how the short and the full form name the recipients, with the user among them or not.
 */
import { expect, it } from 'vitest';
import type { MailMessage } from '../../../types/mailMessage';
import { recipientsInFull, recipientsInShort } from './people';

const isOlga = (email: string) => email === 'olga@b.ru';

// In the third row the user is only in `Cc`, yet the short form says "Вам", because it looks
// through all recipients.
it.each([
  [['olga@b.ru'], [], 'Вам(olga@b.ru)', 'Вам(olga@b.ru)'],
  [['list@b.ru'], [], 'list@b.ru', 'list@b.ru'],
  [['Босс <boss@b.ru>'], ['Ольга <olga@b.ru>'], 'Вам и ещё 1', 'boss@b.ru'],
  [['boss@b.ru', 'vera@b.ru'], [], 'boss@b.ru и ещё 1', 'boss@b.ru, vera@b.ru'],
])('says "you" of nobody but the user: %s, %s', (To, Cc, short, to) => {
  const letter = { To, Cc, Bcc: [] } as unknown as MailMessage;
  expect(recipientsInShort(letter, isOlga)).toBe(short);
  expect(recipientsInFull(letter, isOlga)[0]).toEqual(['Кому', to]);
});
