import { expect, it } from 'vitest';
import { progressText } from './progressText';

const whole = {
  syncType: 'Полная',
  accountName: 'Work',
  curAccount: 2,
  accountsTotal: 3,
  folderName: 'INBOX',
  curFolder: 4,
  foldersTotal: 10,
  currentMessage: 25,
  messagesTotal: 200,
};

it.each([
  [whole, 'Полная синхронизация, Work 2/3, INBOX  4/10, проверка папки 12%'],
  [{ ...whole, accountsTotal: 1, foldersTotal: 1, messagesTotal: 0 }, 'Полная синхронизация, Work, INBOX '],
  [{ ...whole, endOfSynchronization: true }, ''],
])('tells how far a synchronisation has come: %#', (info, text) => expect(progressText(info)).toBe(text));
