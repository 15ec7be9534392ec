import { basename, extname, join } from 'node:path';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import { isSignatureOfOther } from '../../crypto/detachedContent';
import { hasSignatureExtension } from '../../files';
import { dataBase } from '../../singletons';
import { findDocument } from './writeAttachmentFiles';

/**
 * For a detached signature that came with a letter, returns the document that came with the same letter. Another file beside the
 * signature may have the matching name, but come from another letter.
 */
export async function storedDocumentOf(signature: string): Promise<string | undefined> {
  const letter = hasSignatureExtension(signature) && dataBase.findAttachmentByPath(signature);
  if (!letter) return undefined;
  const files = dataBase
    .getAttachesInfo(letter)
    .flatMap(({ filename, contentPath }) =>
      filename && contentPath ? { filename, path: join(DEFAULT_ATTACHMENTS_DIR, contentPath) } : [],
    );
  const name = files.find(({ path }) => path === signature)?.filename ?? '';
  const documents = files.filter(({ filename }) => filename === basename(name, extname(name)));
  const document = await findDocument(documents, 0, ({ path }) => isSignatureOfOther(signature, path));
  return document?.path;
}
