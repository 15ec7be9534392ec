/*
 * Checks how a letter's signature data turns into a status, the reasons for it and the signer
 * names shown beside the sender. Two tables feed letters to `letterVerdict`: the first covers
 * status and reasons, the second varies only the sender. Both build their letters by spreading the
 * valid fixtures below and overriding single fields, so a change to a fixture reaches many rows.
 * The last test covers the addresses that `contactFromCertificate` collects from the same encoded
 * certificate.
 */
import { expect, it } from 'vitest';
import { contactFromCertificate } from '../contacts/contactFromCertificate';
import { letterVerdict } from './letterVerdict';

/**
 * The distant `notAfter` keeps the expiry reason out of rows that do not replace it. No address is
 * given here, so a row has to add one before a sender can mismatch.
 */
const certificate = { status: true, notAfter: '2999-01-01T00:00:00Z' };
const right = { verifyStatus: true, certificate };
/** A certificate with ivan@b.ru and i.ivanov@b.ru in its subjectAltName. */
const x509 = [
  'MIIBYDCCARKgAwIBAgIUJ8uQYqnROByp+e16ah3/DaKy/C4wBQYDK2VwMA8xDTALBgNVBAMMBEl2YW4wIBcNMjYxMjMxMjEyNjEw',
  'WhgPMjA4MTEwMDMyMTI2MTBaMA8xDTALBgNVBAMMBEl2YW4wKjAFBgMrZXADIQD9sqj93VEq9gCvgyw1FnBW3aJMpf7ocKZ5inNp',
  'G+5c9qN+MHwwHQYDVR0OBBYEFIJozuGE/ZPDMSh3xaf2G5aUIX4yMB8GA1UdIwQYMBaAFIJozuGE/ZPDMSh3xaf2G5aUIX4yMA8G',
  'A1UdEwEB/wQFMAMBAf8wKQYDVR0RBCIwIIIEYi5ydYEJaXZhbkBiLnJ1gQ1pLml2YW5vdkBiLnJ1MAUGAytlcANBAM9dkv0TbHCo',
  '6AuLvtDNC3Y1RICJmCPZLl1+W/bY249BWg6dtXMH8ZkfFZu6RCnVqvIp+7nICg3pOrQWf+ULaAA=',
].join('');

// Each row holds a letter, its status and its complete reasons: arrays must match in length, so an
// extra reason fails too. The two `Date` rows lie on either side of the 24-hour limit: 14 hours
// apart gives no warning, about ten months does.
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
    'warning',
    ['Сертификат выдан на другой адрес: ivan@b.ru'],
  ],
  [{ ...right, certificate: { ...certificate, subjectName: 'E=Anna@b.ru' }, From: 'anna@b.ru' }, 'good', []],
  [
    { ...right, certificate: { ...certificate, subjectName: 'E=a@b.ru', x509 }, From: 'I.Ivanov@b.ru' },
    'good',
    [],
  ],
  [
    { ...right, certificate: { ...certificate, x509 }, From: '"ivan@b.ru" <oleg@b.ru>' },
    'warning',
    ['Сертификат выдан на другой адрес: ivan@b.ru, i.ivanov@b.ru'],
  ],
  [{ ...right, Date: '2026-03-05T23:00:00Z', signingTime: '2026-03-05T09:00:00Z' }, 'good', []],
  [
    { ...right, Date: '2026-12-31T09:00:00Z', signingTime: '2026-03-05T09:00:00Z' },
    'warning',
    ['Текст письма подписан в другой день: 5 марта 2026 г.'],
  ],
  [{ verifyStatus: false }, 'bad', ['Сертификат не указан']],
  [{ verifyStatus: true }, 'warning', ['Сертификат не указан']],
  [
    { ...right, certificate: { status: false, reason: 'Сертификат отозван' } },
    'bad',
    ['Нет доверия к сертификату подписи.', 'Сертификат отозван'],
  ],
  [
    { ...right, certificate: { status: false, isUnproven: true } },
    'warning',
    ['Не удалось узнать, не отозван ли сертификат'],
  ],
  // The database does not store reasons.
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
  [
    {
      ...right,
      certificate: { ...certificate, cosigners: [{ status: false, subjectFriendlyName: 'Олег' }] },
    },
    'bad',
    [
      'Нет доверия к сертификату подписи: Олег',
      'Не установлен корневой сертификат.',
      expect.stringContaining('Олег'),
    ],
  ],
])('of %j says "%s" and why', (letter, status, reasons) => {
  expect(letterVerdict(letter)).toMatchObject({ status, reasons });
  // Without a provider, the verdict is "warning", except for the letter still being checked, which
  // returns "working" earlier. Hence the test only rules out "good".
  expect(letterVerdict(letter, true).status).not.toBe('good');
});

// "Анна Белова" passes because each of its words occurs in the CN line, in whatever order. The
// telephone number contains no letters, so it yields no words to compare and proves nothing.
it.each([
  ['anna@b.ru', undefined],
  ['"Анна Белова" <anna@b.ru>', undefined],
  ['"Пётр Щукин" <anna@b.ru>', 'Белова Анна Олеговна'],
  ['"Директор" <anna@b.ru>', 'Белова Анна Олеговна'],
  ['"8 800 555-35-35" <anna@b.ru>', 'Белова Анна Олеговна'],
  ['', 'Белова Анна Олеговна'],
  ['"Анна Белова" <anna@b.ru>, "Олег" <oleg@b.ru>', 'Белова Анна Олеговна'],
])('names the signer beside the sender %s when it is not plain that they are one', (From, signer) => {
  // "Директор" stands only in the T line, which does not count as a name. The E line matches the
  // sender, as an address warning would leave `signer` undefined.
  const owner = {
    subjectName: 'E=anna@b.ru\r\nT=Директор\r\nCN=Белова Анна Олеговна',
    subjectFriendlyName: 'Белова Анна Олеговна',
  };
  const own = { ...certificate, ...owner };
  expect(letterVerdict({ ...right, certificate: own, From }).signer).toBe(signer);
  // One matching signer is enough to avoid the address warning, so Олег's different address does
  // no harm here. With two names, `signer` is filled even for senders that needed none above.
  const together = {
    ...certificate,
    subjectFriendlyName: 'Олег',
    subjectName: 'E=oleg@b.ru',
    cosigners: [own],
  };
  expect(letterVerdict({ ...right, certificate: together, From })).toMatchObject({
    status: 'good',
    signer: 'Олег, Белова Анна Олеговна',
  });
});

it('writes all addresses that a certificate names into the contact of its owner', () => {
  const { email, emailArr } = contactFromCertificate({ subjectName: 'CN=Иван\r\nE=ivan@b.ru', x509 });
  expect([email, emailArr]).toEqual(['ivan@b.ru', [{ value: 'ivan@b.ru' }, { value: 'i.ivanov@b.ru' }]]);
});
