import type { Resource, ResourceRequest } from '../platform/shell';
import { dataBase } from '../src/backend/singletons';

/** Inline pictures of letters, by the content id in their "cid:" address. */
export async function findResource({ url }: ResourceRequest): Promise<Resource | undefined> {
  if (!url.startsWith('cid:')) return undefined;
  const body = dataBase.getInlineAttachmentByCid(url.slice('cid:'.length));
  return body && { type: 'image/png', body };
}
