/** Tests of an extension with its dot, in any letter case. */
const oneOf =
  (...extensions: readonly string[]) =>
  (extension?: string): boolean =>
    extension !== undefined && extensions.includes(extension.toLowerCase());

export const SIGNATURE_EXTENSIONS = ['.sig', '.sign', '.p7s', '.sgn'];
const hasSignatureName = oneOf(...SIGNATURE_EXTENSIONS);
/** Some browsers put the number of a file that they download again behind everything: ".sig (1)". */
export const isSignatureExtension = (extension?: string): boolean =>
  hasSignatureName(extension?.replace(/ ?\(\d+\)$/, ''));
export const isBinExtension = oneOf('.bin');
export const isXmlExtension = oneOf('.xml');
export const isPdfExtension = oneOf('.pdf');
export const isFileEncrypted = oneOf('.enc');
export const isFileArchived = oneOf('.zip');

export const isAnySignExtension = (extension?: string): boolean =>
  isSignatureExtension(extension) || isBinExtension(extension) || isXmlExtension(extension);

/** A ".bin" or ".xml" file counts as signed only when a signature was found in it. */
export const isFileSigned = (extension?: string, hasSignProps?: boolean): boolean =>
  isSignatureExtension(extension) ||
  (!!hasSignProps && (isBinExtension(extension) || isXmlExtension(extension)));
