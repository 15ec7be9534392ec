import { extname } from 'node:path';
import * as extension from '../../shared/files/extensions';

/** Also true for ".bin" files, which may contain anything. `isSignature` looks into them. */
export const hasSignatureExtension = (fileName: string): boolean =>
  extension.isSignatureExtension(extname(fileName)) || extension.isBinExtension(extname(fileName));

export const isBinExtension = extension.isBinExtension;
export const isFileEncrypted = (fileName: string): boolean => extension.isFileEncrypted(extname(fileName));
export const isFileArchived = (fileName: string): boolean => extension.isFileArchived(extname(fileName));
