import { closeSync, openSync, readSync } from 'node:fs';
import { DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import { joinInside } from '../../files';

/** Number of bytes to read, enough for the header of most letters. */
const BEGINNING = 1 << 16;

function beginningOf(contentPath: string): Buffer {
  const beginning = Buffer.alloc(BEGINNING);
  // Paths have backslashes if the data folder was copied from Windows.
  const file = openSync(joinInside(DEFAULT_MESSAGES_DIR, contentPath.replaceAll('\\', '/')), 'r');
  try {
    return beginning.subarray(0, readSync(file, beginning));
  } finally {
    closeSync(file);
  }
}

/** Whether the source is that of an encrypted letter. SQL statements call this as `is_sealed_source`, hence the result 0 or 1. */
export function isSealedSource(contentPath: unknown, content: unknown): number {
  try {
    const source = contentPath ? beginningOf(String(contentPath)) : Buffer.from((content ?? '') as Buffer);
    const [header = ''] = source.toString('latin1', 0, BEGINNING).split('\r\n\r\n', 1);
    return Number(
      /^content-type:\s*application\/(x-)?pkcs7-mime;[^]*smime-type="?enveloped-data/im.test(header),
    );
  } catch {
    // Without its file, the letter counts as not encrypted.
    return 0;
  }
}
