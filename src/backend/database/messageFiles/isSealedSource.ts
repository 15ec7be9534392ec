import { closeSync, openSync, readSync } from 'node:fs';
import { DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import { joinInside } from '../../files';

/** Enough for the header of most letters. */
const BEGINNING = 1 << 16;

function beginningOf(contentPath: string): Buffer {
  const beginning = Buffer.alloc(BEGINNING);
  // The folder may come from another system.
  const file = openSync(joinInside(DEFAULT_MESSAGES_DIR, contentPath.replaceAll('\\', '/')), 'r');
  try {
    return beginning.subarray(0, readSync(file, beginning));
  } finally {
    closeSync(file);
  }
}

/** Whether a letter is encrypted as a whole, by its source: queries know this as `is_sealed_source`. */
export function isSealedSource(contentPath: unknown, content: unknown): number {
  try {
    const source = contentPath ? beginningOf(String(contentPath)) : Buffer.from((content ?? '') as Buffer);
    const [header = ''] = source.toString('latin1', 0, BEGINNING).split('\r\n\r\n', 1);
    return Number(
      /^content-type:\s*application\/(x-)?pkcs7-mime;[^]*smime-type="?enveloped-data/im.test(header),
    );
  } catch {
    // Its file has gone: then nobody knows.
    return 0;
  }
}
