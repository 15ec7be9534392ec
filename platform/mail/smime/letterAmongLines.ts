import { splitEntity, structuredField, type Entity } from '../mime/fields';
import { fileNameOf, protectionOf } from './protectionOf';
import { delimitersIn } from './signedParts';

function isLine(part: Entity): boolean {
  const { value: type } = structuredField(part, 'content-type');
  const { value: disposition } = structuredField(part, 'content-disposition');
  return /^(text\/(plain|html))?$/i.test(type) && !/^attachment$/i.test(disposition) && !fileNameOf(part);
}

/** More than gateways add. Each part is read to the end of its header, which may be that of the letter. */
const MAX_PARTS = 10;

/**
 * Gateways add lines such as "This letter comes from outside" to every letter. One that they cannot read becomes a part beside
 * them: that part, if there are no others.
 */
export async function letterAmongLines({ fields, body }: Entity): Promise<Entity | undefined> {
  const { value, params } = structuredField({ fields, body }, 'content-type');
  if (!/^multipart\/mixed$/i.test(value) || !params.boundary) return undefined;
  let letter: Entity | undefined;
  /** Where the letter ends; unknown until the next part begins. */
  let end: number | undefined;
  let count = 0;
  for await (const delimiter of delimitersIn(body, params.boundary)) {
    if (letter) end ??= delimiter.start;
    if (delimiter.isLast) break;
    if (++count > MAX_PARTS) return undefined;
    const part = await splitEntity({ ...body, start: delimiter.end });
    if (isLine(part)) continue;
    if (letter || !(await protectionOf(part))) return undefined;
    letter = part;
  }
  return letter && { ...letter, body: { ...letter.body, end: end ?? body.end } };
}
