import { decode, encode } from 'iconv-lite';

/** RFC 3501, 5.1.3: folder names travel in a UTF-7 of their own, "Счета" as "&BCEERwQ1BEIEMA-". */
const CODEC = 'utf-7-imap';

export const decodeFolderPath = (path: string): string => decode(Buffer.from(path), CODEC);

export const encodeFolderPath = (path: string): string => encode(path, CODEC).toString();
