/** The file's own declaration does not tell how its text is encoded. */
export class FileEncodingError extends Error {
  override readonly name = 'FileEncodingError';

  constructor(
    message: string,
    readonly fileName: string,
  ) {
    super(message);
  }
}
