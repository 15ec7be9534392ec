import { access, constants, stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { cms } from '../../../platform/crypto';

/** The document of a detached signature lies beside it: report.pdf for report.pdf.sig. */
export async function getOriginalDetachedFile(signaturePath: string): Promise<string | undefined> {
  const extension = extname(signaturePath);
  if (extension === '') return undefined;
  const path = signaturePath.slice(0, -extension.length);
  try {
    await access(path, constants.R_OK);
    return (await stat(path)).isFile() ? path : undefined;
  } catch {
    return undefined;
  }
}

/** Never fails; tells whether the signed data has its content now. */
export async function setDetachedContent(signedData: cms.SignedData, contentPath: string): Promise<boolean> {
  try {
    signedData.content = { type: cms.SignedDataContentType.url, data: contentPath };
    return true;
  } catch {
    return false;
  }
}
