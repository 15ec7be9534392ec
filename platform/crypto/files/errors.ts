/** The message is shown to the user. */
export class WrongPasswordError extends Error {
  override name = 'WrongPasswordError';
  constructor(password?: string) {
    super(password === '' ? 'Файл защищён паролем, введите его' : 'Неверный пароль');
  }
}

/** The file is damaged or not supported; the password may be right. The message is shown to the user. */
export class DamagedFileError extends Error {
  override name = 'DamagedFileError';
  constructor(cause?: Error) {
    super(cause ? `Файл повреждён или не поддерживается: ${cause.message}` : 'Файл повреждён', { cause });
  }
}
