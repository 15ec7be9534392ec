/**
 * Turns errors of a connection into `HttpError`s, which carry a message for the user and a
 * `failure` by which callers can tell the cases apart. `connectionFailure` takes whatever was
 * thrown and looks up its code: certificate codes go on to `certificateFailure`, the others get a
 * reason from `REASONS`. The original error stays available as `cause`.
 */
export type HttpFailure =
  'address' | 'connection' | 'certificate' | 'silence' | 'tooLarge' | 'redirect' | 'status' | 'file';

/** The message is shown to the user. It names only the host, because URLs may contain passwords and keys. */
export class HttpError extends Error {
  override name = 'HttpError';

  constructor(
    readonly failure: HttpFailure,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

const REASONS: Readonly<Record<string, string>> = {
  ENOTFOUND: 'адрес не найден',
  EAI_AGAIN: 'адрес не найден',
  ECONNREFUSED: 'сервер не принимает соединения',
  ECONNRESET: 'соединение прервано',
  EPIPE: 'соединение прервано',
  EHOSTUNREACH: 'сервер недоступен',
  ENETUNREACH: 'сеть недоступна',
  ETIMEDOUT: 'сервер не отвечает',
  HPE_HEADER_OVERFLOW: 'слишком длинные заголовки ответа',
};

const CERTIFICATE_REASONS: Readonly<Record<string, string>> = {
  DEPTH_ZERO_SELF_SIGNED_CERT: 'сертификат сервера самоподписанный',
  SELF_SIGNED_CERT_IN_CHAIN: 'корневой сертификат сервера неизвестен',
  UNABLE_TO_GET_ISSUER_CERT_LOCALLY: 'издатель сертификата сервера неизвестен',
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: 'издатель сертификата сервера неизвестен',
  CERT_HAS_EXPIRED: 'срок действия сертификата сервера истёк',
  CERT_NOT_YET_VALID: 'срок действия сертификата сервера не наступил',
  ERR_TLS_CERT_ALTNAME_INVALID: 'сертификат сервера выдан для другого адреса',
  INVALID_PURPOSE: 'сертификат не предназначен для серверов',
  NOT_PINNED: 'у сервера другой сертификат, чем раньше',
};

type Failure = Partial<NodeJS.ErrnoException>;

/** Turns an error of a connection to `host` into one with a message for the user. */
export function connectionFailure(error: unknown, host: string): HttpError {
  // An `HttpError` already has its final message and `failure`. Wrapping it again would repeat the
  // prefix and turn a "silence", for example, into a "connection".
  if (error instanceof HttpError) return error;
  const { code = '', message = String(error) } = error as Failure;
  if (code in CERTIFICATE_REASONS) return certificateFailure(error as Failure, host);
  // A server that answers without TLS typically causes `EPROTO` or a code such as
  // `ERR_SSL_WRONG_VERSION_NUMBER`, hence the advice about port and encryption. A code without an
  // entry in `REASONS` falls back to the error's own message.
  const reason = /^(ERR_SSL_|EPROTO$)/.test(code)
    ? 'не удалось начать защищённое соединение, проверьте порт и шифрование'
    : (REASONS[code] ?? message);
  const text = `Нет связи с ${host}: ${reason}`;
  return new HttpError('connection', text, { cause: error });
}

/** Like `connectionFailure`, for a server certificate that failed its check. */
export function certificateFailure(error: Failure, host: string): HttpError {
  const { code = '', message } = error;
  // The error's own message is shown only for codes missing from the table, so that the user still
  // learns some detail.
  const reason = CERTIFICATE_REASONS[code] ?? `сертификат сервера не прошёл проверку (${message})`;
  return new HttpError('certificate', `Нет доверия к ${host}: ${reason}`, { cause: error });
}
