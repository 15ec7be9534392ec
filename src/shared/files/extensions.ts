/** Returns a test for extensions with their dot, in any letter case. */
const oneOf =
  (...extensions: readonly string[]) =>
  (extension?: string): boolean =>
    extension !== undefined && extensions.includes(extension.toLowerCase());

export const SIGNATURE_EXTENSIONS = ['.sig', '.sign', '.p7s', '.sgn'];
const hasSignatureName = oneOf(...SIGNATURE_EXTENSIONS);
/** Also accepts ".sig (1)": some browsers add the number of a repeated download after the extension. */
export const isSignatureExtension = (extension?: string): boolean =>
  hasSignatureName(extension?.replace(/ ?\(\d+\)$/, ''));
export const isBinExtension = oneOf('.bin');
export const isXmlExtension = oneOf('.xml');
export const isPdfExtension = oneOf('.pdf');
export const isFileEncrypted = oneOf('.enc');
export const isFileArchived = oneOf('.zip');

export const isAnySignExtension = (extension?: string): boolean =>
  isSignatureExtension(extension) || isBinExtension(extension) || isXmlExtension(extension);

/** A ".bin" or ".xml" file counts as signed only if a signature was found in it. */
export const isFileSigned = (extension?: string, hasSignProps?: boolean): boolean =>
  isSignatureExtension(extension) ||
  (!!hasSignProps && (isBinExtension(extension) || isXmlExtension(extension)));
