import { expect, it } from 'vitest';
import {
  type ConnectionValues,
  errorsOf,
  lookupMailPreset,
  paramsOf,
  serversFor,
  trimmed,
  valuesOf,
} from './connectionForm';

it.each<[keyof ConnectionValues, Record<string, string | undefined>]>([
  [
    'mail',
    { 'a@b.ru': undefined, 'анна@почта.рф': undefined, 'a@b': 'Неверный формат', '': 'Введите e-mail' },
  ],
  ['incomingPort', { 1: undefined, 65535: undefined, 0: 'Недопустимый порт', '99a': 'Недопустимый порт' }],
  ['outgoingPort', { 65536: 'Недопустимый порт', '': 'Введите номер порта' }],
  [
    'login',
    {
      '': undefined,
      'a.b@c': undefined,
      'OFFICE\\i.ivanov': undefined,
      'a@b@c': 'Неверный формат',
      'a..b': 'Неверный формат',
      'a b': 'Неверный формат',
    },
  ],
])('checks the field "%s"', (name, cases) => {
  for (const [value, error] of Object.entries(cases))
    expect([value, errorsOf({ ...valuesOf(), [name]: value }, [name])[name]]).toEqual([value, error]);
});

it('keeps all that is stored of a connection, and blanks around a password', () => {
  const params = {
    ...{ mail: 'a@b.ru', password: ' p ', login: 'a', name: 'Анна', syncPeriod: 0 },
    incoming: { protocol: 'pop', server: 'pop.b.ru', port: '995', encryption: 'SSL/TLS принудительно' },
    outgoing: { server: 'smtp.b.ru', port: '587', encryption: 'SSL/TLS при обнаружении' },
  };
  expect(paramsOf(trimmed(valuesOf(params)))).toEqual(params);
});

it.each([
  ['a@yandex.ru', 'imap', 'imap.yandex.ru:993 smtp.yandex.ru:465'],
  [' a@ya.ru ', 'pop', 'pop.yandex.ru:995 smtp.yandex.ru:465'],
  ['a@hotmail.com', 'imap', 'outlook.office365.com:993 smtp-mail.outlook.com:587'],
  ['a@YA.ru', 'imap', undefined],
  ['a@b.ru', 'imap', undefined],
  ['a@ya', 'imap', undefined],
] as const)('knows the servers of %j for %s', (mail, protocol, servers) => {
  const found = lookupMailPreset(mail, protocol);
  expect(
    found && `${found.incomingServer}:${found.incomingPort} ${found.outgoingServer}:${found.outgoingPort}`,
  ).toBe(servers);
});

it('lets servers follow an address to another provider, but for those that were typed', () => {
  const at = (mail: string, ...typed: string[]) => {
    const { incomingServer, outgoingServer } = serversFor({ mail, protocol: 'imap' }, new Set(typed));
    return [incomingServer, outgoingServer];
  };
  expect(at('a@ya.ru')).toEqual(['imap.yandex.ru', 'smtp.yandex.ru']);
  expect(at('a@hotmail.com', 'incomingServer')).toEqual([undefined, 'smtp-mail.outlook.com']);
  expect(at('a@b.ru')).toEqual(['', '']);
  // For POP3, this provider has the same server name, but another port.
  expect(serversFor({ mail: 'a@live.ru', protocol: 'pop' }, new Set())).toMatchObject({
    incomingPort: '995',
  });
});
