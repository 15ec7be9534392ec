import type { Resource, ResourceRequest } from '../platform/shell';
import { dataBase } from '../src/backend/singletons';
import { inlineImages } from './inlineImages';

const findImage = inlineImages(dataBase);

/** Pictures inside letters, by the content id in their "cid:" address. */
export async function findResource({ url }: ResourceRequest): Promise<Resource | undefined> {
  const body = await findImage(url);
  return body && { type: 'image/png', body };
}
