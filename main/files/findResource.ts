import type { Resource, ResourceRequest } from '../../platform/shell';
import { dataBase } from '../../src/backend/singletons';
import { inlineImages, type ReadAttachments } from './inlineImages';

let readAttachments: ReadAttachments = async () => [];

/**
 * Sets the function that reads the attachments of a letter. Until then, only pictures that are stored in the database are found.
 */
export const setAttachmentReader = (read: ReadAttachments): void => void (readAttachments = read);

let findImage: ReturnType<typeof inlineImages> | undefined;

/** Finds pictures inside letters by the content id in their "cid:" address. */
export async function findResource({ url }: ResourceRequest): Promise<Resource | undefined> {
  const body = await (findImage ??= inlineImages(dataBase, (letter) => readAttachments(letter)))(url);
  return body && { type: 'image/png', body };
}
