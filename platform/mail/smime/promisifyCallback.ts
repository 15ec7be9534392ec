import { cms } from '../../crypto';
import type { Callback } from '../../crypto/module/callbacks';
import type { LetterSource } from '../mime/LetterSource';

/** Waits for an operation of the crypto layer. */
export const promisifyCallback = <T = void>(start: (callback: Callback<T>) => void): Promise<T> =>
  new Promise((resolve, reject) => {
    start((error, result) => (error === null ? resolve(result as T) : reject(new Error(error))));
  });

/** A part of a letter as the crypto layer takes what a signature covers. */
export const signedContent = (part: LetterSource): cms.SignedContent =>
  'file' in part
    ? { type: cms.SignedDataContentType.url, data: part.file }
    : { type: cms.SignedDataContentType.buffer, data: part.content };
