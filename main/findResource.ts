import type { Resource, ResourceRequest } from '../platform/shell';
import { dataBase } from '../src/backend/singletons';
import { inlineImages } from './inlineImages';

let findImage: ReturnType<typeof inlineImages> | undefined;

/** Pictures inside letters, by the content id in their "cid:" address. */
export async function findResource({ url }: ResourceRequest): Promise<Resource | undefined> {
  const body = await (findImage ??= inlineImages(dataBase))(url);
  return body && { type: 'image/png', body };
}
