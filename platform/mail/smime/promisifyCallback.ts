import { cms } from '../../crypto';
import type { Callback } from '../../crypto/module/callbacks';
import type { LetterSource } from '../mime/LetterSource';

/** Runs an operation of the crypto module and returns its result as a promise. */
export const promisifyCallback = <T = void>(start: (callback: Callback<T>) => void): Promise<T> =>
  new Promise((resolve, reject) => {
    start((error, result) => (error === null ? resolve(result as T) : reject(new Error(error))));
  });

/** Converts part of a letter to the form in which the crypto module expects signed content. */
export const signedContent = (part: LetterSource): cms.SignedContent =>
  'file' in part
    ? { type: cms.SignedDataContentType.url, data: part.file }
    : { type: cms.SignedDataContentType.buffer, data: part.content };
