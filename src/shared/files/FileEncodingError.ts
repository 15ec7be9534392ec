/** Thrown if an XML file does not declare its encoding. */
export class FileEncodingError extends Error {
  override readonly name = 'FileEncodingError';

  constructor(
    message: string,
    readonly fileName: string,
  ) {
    super(message);
  }
}
