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

/** A mailing list, the gateway of the sender and that of the reader. */
const MAX_GATEWAYS = 3;

const isMixed = (part: Entity): boolean =>
  /^multipart\/mixed$/i.test(structuredField(part, 'content-type').value);

/**
 * Gateways add lines such as "This letter comes from outside" to every letter. One that they cannot read becomes a part beside
 * them: that part, if there are no others. The next gateway on its way may have done the same to what has come of it.
 */
export async function letterAmongLines(
  { fields, body }: Entity,
  gateways = MAX_GATEWAYS,
): Promise<Entity | undefined> {
  const { params } = structuredField({ fields, body }, 'content-type');
  if (!isMixed({ fields, body }) || !params.boundary || gateways === 0) return undefined;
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
    if (letter || !(isMixed(part) || (await protectionOf(part)))) return undefined;
    letter = part;
  }
  if (!letter) return undefined;
  const whole = { ...letter, body: { ...letter.body, end: end ?? body.end } };
  return isMixed(whole) ? letterAmongLines(whole, gateways - 1) : whole;
}
