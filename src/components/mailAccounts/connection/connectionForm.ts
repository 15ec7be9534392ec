/*
 * Converts the connection settings of a mail account between the nested stored record and a flat
 * set of strings for form fields, checks those strings, and suggests servers. Stored parameters go
 * through `valuesOf` into the form, and edited values go back through `paramsOf`. Checks work on
 * field names, so that a form can check one field or a whole step with the same rules. Server
 * suggestions start from the domain of the address and leave alone the fields that the user has
 * typed.
 */
import { ENCRYPTIONS, MAIL_DOMAIN_ALIASES, MAIL_PROVIDER_PRESETS } from '../../../constants/mailProviders';
import { USUAL_SYNC_PERIOD } from '../../../shared/mail/mailAccounts';
import type { MailAccountRecord } from '../../../types/mailAccount';

type ConnectionParams = MailAccountRecord['mailAccountConnectionParams'];

export interface ConnectionValues {
  readonly mail: string;
  readonly password: string;
  readonly login: string;
  readonly name: string;
  /**
   * In seconds, such as "604800 s"; "0 s" for all letters. The unit is needed, because objects sort numeric keys, and the choices
   * would be in the wrong order.
   */
  readonly syncPeriod: string;
  readonly protocol: 'imap' | 'pop';
  readonly incomingServer: string;
  readonly incomingPort: string;
  readonly incomingEncryption: string;
  readonly outgoingServer: string;
  readonly outgoingPort: string;
  readonly outgoingEncryption: string;
}

export type ConnectionErrors = Partial<Record<keyof ConnectionValues, string>>;

/**
 * Without parameters it gives the values of a blank form. A stored period of 0 stays "0 s",
 * because `??` replaces only null and undefined.
 */
export const valuesOf = (params?: ConnectionParams): ConnectionValues => ({
  mail: params?.mail ?? '',
  password: params?.password ?? '',
  login: params?.login ?? '',
  name: params?.name ?? '',
  syncPeriod: `${params?.syncPeriod ?? USUAL_SYNC_PERIOD} s`,
  protocol: params?.incoming.protocol === 'pop' ? 'pop' : 'imap',
  incomingServer: params?.incoming.server ?? '',
  incomingPort: params?.incoming.port ?? '',
  incomingEncryption: params?.incoming.encryption ?? ENCRYPTIONS.tls,
  outgoingServer: params?.outgoing.server ?? '',
  outgoingPort: params?.outgoing.port ?? '',
  outgoingEncryption: params?.outgoing.encryption ?? ENCRYPTIONS.tls,
});

/**
 * Reverses `valuesOf`. `parseInt` stops at the space, so "604800 s" becomes 604800 again; `Number`
 * would give NaN because of the unit.
 */
export const paramsOf = (values: ConnectionValues) =>
  ({
    mail: values.mail,
    password: values.password,
    login: values.login,
    name: values.name,
    syncPeriod: Number.parseInt(values.syncPeriod, 10),
    incoming: {
      protocol: values.protocol,
      server: values.incomingServer,
      port: values.incomingPort,
      encryption: values.incomingEncryption,
    },
    outgoing: {
      server: values.outgoingServer,
      port: values.outgoingPort,
      encryption: values.outgoingEncryption,
    },
  }) satisfies ConnectionParams;

/** Removes spaces around the values, but not around the password, where they may be intended. */
export const trimmed = (values: ConnectionValues): ConnectionValues => ({
  ...(Object.fromEntries(
    Object.entries<string>({ ...values }).map(([name, value]) => [name, value.trim()]),
  ) as unknown as ConnectionValues),
  password: values.password,
});

const ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
/** Also allows logins with a Windows domain: "OFFICE\ivanov". */
const LOGIN = /^[\w!#$%&@*+/=?^`{|}~‘—\\-]+(\.[\w!#$%&@*+/=?^`{|}~‘—\\-]+)*$/;

const text = (missing: string, longest: number) => (value: string) => {
  if (!value) return missing;
  // Russian needs another form of the noun after a number that ends in 4, such as 1024, than after
  // 255 or 256.
  const unit = longest === 1024 ? 'символа' : 'символов';
  return value.length > longest ? `Максимальная длина – ${longest} ${unit}` : undefined;
};

function portError(port: string): string | undefined {
  if (!port) return 'Введите номер порта';
  // The digit test comes first, because `Number` alone would also take "1e3" or "0x50". Of plain
  // digits, "0" and "65536" are refused, while "1" and "65535" pass.
  return /^\d+$/.test(port) && Number(port) >= 1 && Number(port) <= 65_535 ? undefined : 'Недопустимый порт';
}

function loginError(login: string): string | undefined {
  if (login.length > 320) return 'Используйте не более 320 символов';
  // The login may be empty. At most one "@" is allowed: "a@b@c" splits into three parts and is
  // refused.
  return !login || (LOGIN.test(login) && login.split('@').length <= 2) ? undefined : 'Неверный формат';
}

const serverError = text('Введите имя сервера', 256);

/**
 * Fields without a rule here, such as the protocol and the encryption, produce no error.
 */
const RULES: Partial<Record<keyof ConnectionValues, (value: string) => string | undefined>> = {
  mail: (mail) => text('Введите e-mail', 1024)(mail) ?? (ADDRESS.test(mail) ? undefined : 'Неверный формат'),
  password: text('Введите пароль', 255),
  login: loginError,
  name: text('Введите имя', 256),
  incomingServer: serverError,
  incomingPort: portError,
  outgoingServer: serverError,
  outgoingPort: portError,
};

/**
 * Fields without an error get no key at all, so callers can take an object without keys as valid
 * input.
 */
export const errorsOf = (
  values: ConnectionValues,
  names: readonly (keyof ConnectionValues)[],
): ConnectionErrors =>
  Object.fromEntries(
    names.flatMap((name) => {
      const error = RULES[name]?.(values[name]);
      return error ? [[name, error]] : [];
    }),
  );

const SERVER_FIELDS = [
  ...(['incomingServer', 'incomingPort', 'incomingEncryption'] as const),
  ...(['outgoingServer', 'outgoingPort', 'outgoingEncryption'] as const),
] as const;

/** Returns the server settings for another address or protocol, without the fields that the user has filled in. */
export function serversFor(
  { mail, protocol }: Pick<ConnectionValues, 'mail' | 'protocol'>,
  typed: ReadonlySet<string>,
): Partial<ConnectionValues> {
  // The blank values come first, so that an address without a preset clears the servers suggested
  // for the previous address instead of leaving them in place.
  const servers = { ...valuesOf(), ...lookupMailPreset(mail, protocol) };
  return Object.fromEntries(
    SERVER_FIELDS.filter((name) => !typed.has(name)).map((name) => [name, servers[name]]),
  );
}

const KNOWN_ADDRESS = /^[\w-]+(\.[\w-]+)*@((?:[\w-]+\.)+[a-z]{2,6})$/i;

/** Returns the servers for an address of a known mail provider. */
export function lookupMailPreset(
  mail: string,
  protocol: ConnectionValues['protocol'],
): Partial<ConnectionValues> | undefined {
  const domain = KNOWN_ADDRESS.exec(mail.trim())?.[2] ?? '';
  // An alias leads to the row of its main domain; a domain without an alias is looked up as it is.
  const row = MAIL_PROVIDER_PRESETS[MAIL_DOMAIN_ALIASES[domain] ?? domain];
  if (!row) return undefined;
  // Only the incoming server depends on the protocol. A port that the row leaves out becomes 993
  // for IMAP or 995 for POP3.
  const incoming =
    protocol === 'imap'
      ? { server: row.imapHost, port: row.imapPort ?? '993', encryption: row.imapSecurity }
      : { server: row.pop3Host, port: row.pop3Port ?? '995', encryption: row.pop3Security };
  return {
    incomingServer: incoming.server,
    incomingPort: incoming.port,
    incomingEncryption: incoming.encryption ?? ENCRYPTIONS.tls,
    outgoingServer: row.smtpHost,
    outgoingPort: row.smtpPort ?? '465',
    outgoingEncryption: row.smtpSecurity ?? ENCRYPTIONS.tls,
  };
}
