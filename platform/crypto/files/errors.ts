/** The password does not open the file. The message reaches the user. */
export class WrongPasswordError extends Error {
  override name = 'WrongPasswordError';
  constructor(password?: string) {
    super(password === '' ? 'Файл защищён паролем, введите его' : 'Неверный пароль');
  }
}

/** The password may be right, but the file has been changed or broken. The message reaches the user. */
export class DamagedFileError extends Error {
  override name = 'DamagedFileError';
  constructor(cause?: Error) {
    super(cause ? `Файл повреждён или не поддерживается: ${cause.message}` : 'Файл повреждён', { cause });
  }
}
