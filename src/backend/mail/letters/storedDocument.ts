import { basename, extname, join } from 'node:path';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import { isSignatureOfOther } from '../../crypto/detachedContent';
import { hasSignatureExtension } from '../../files';
import { dataBase } from '../../singletons';
import { findDocument } from './writeAttachmentFiles';

/**
 * The document of a detached signature that the store holds as an attachment: the one that its letter brought along. What lies beside
 * it under its name may be another one, or have come with another letter.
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
