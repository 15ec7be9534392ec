/*
 * Runs letters through the verdict and compares status and reasons, the latter in their exact
 * order. Each letter is then judged once more as if the crypto provider were missing.
 */
import { expect, it } from 'vitest';
import { letterVerdict } from './letterVerdict';

/**
 * The distant end date keeps the reason about expiry out of cases that do not set their own.
 */
const certificate = { status: true, notAfter: '2999-01-01T00:00:00Z' };
/**
 * Without sender and dates there is no address or day to compare, so neither adds a reason.
 */
const right = { verifyStatus: true, certificate };

// Expiry adds a reason but leaves the status alone, whereas a false certificate status makes it
// "bad".
it.each([
  [right, 'good', []],
  [{ ...right, isBeingChecked: true }, 'working', []],
  [{ ...right, checkFailure: 'Сообщение не найдено' }, 'warning', ['Сообщение не найдено']],
  [{ ...right, verifyStatus: false }, 'bad', ['Письмо было изменено или подпись не соответствует письму']],
  [
    {
      ...right,
      certificate: { ...certificate, subjectName: 'CN=Иван\r\nE=ivan@b.ru' },
      From: 'Анна <anna@b.ru>',
    },
    'good',
    ['Сертификат выдан на другой адрес: ivan@b.ru'],
  ],
  [{ ...right, certificate: { ...certificate, subjectName: 'E=Anna@b.ru' }, From: 'anna@b.ru' }, 'good', []],
  [{ verifyStatus: true }, 'bad', ['Сертификат не указан']],
  [
    { ...right, certificate: { status: false, reason: 'Сертификат отозван' } },
    'bad',
    ['Нет доверия к сертификату подписи.', 'Сертификат отозван'],
  ],
  // The store keeps no reasons.
  [
    { ...right, certificate: { status: false } },
    'bad',
    ['Нет доверия к сертификату подписи.', 'Не установлен корневой сертификат.'],
  ],
  [
    { ...right, certificate: { status: true, notAfter: '2020-01-01T00:00:00Z' } },
    'good',
    ['Истек срок действия сертификата подписи.'],
  ],
])('of %j says "%s" and why', (letter, status, reasons) => {
  expect(letterVerdict(letter)).toMatchObject({ status, reasons });
  // Without a provider the status is "warning", or "working" for a letter still being checked,
  // even if the stored result is good.
  expect(letterVerdict(letter, true).status).not.toBe('good');
});
