/** The password does not open the file. The message reaches the user. */
export class WrongPasswordError extends Error {
  override name = 'WrongPasswordError';
  constructor() {
    super('Неверный пароль');
  }
}

/** The password is right, but what it opens has been changed or broken. The message reaches the user. */
export class DamagedFileError extends Error {
  override name = 'DamagedFileError';
  constructor() {
    super('Файл повреждён');
  }
}
