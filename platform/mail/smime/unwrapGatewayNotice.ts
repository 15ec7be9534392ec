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

interface LetterAmongLines {
  readonly letter: Entity;
  /** Nobody has signed or encrypted these. */
  readonly lines: readonly Entity[];
}

const endingAt = (part: Entity, end: number): Entity => ({ ...part, body: { ...part.body, end } });

/**
 * Gateways add lines such as "This letter comes from outside" to every letter. One that they cannot read becomes a part beside
 * them: that part, if there are no others. The next gateway on its way may have done the same to what has come of it. The lines may
 * also be the words of somebody who forwards the protected letter.
 */
export async function unwrapGatewayNotice(
  { fields, body }: Entity,
  gateways = MAX_GATEWAYS,
): Promise<LetterAmongLines | undefined> {
  const { params } = structuredField({ fields, body }, 'content-type');
  if (!isMixed({ fields, body }) || !params.boundary || gateways === 0) return undefined;
  const parts: Entity[] = [];
  let place: number | undefined;
  for await (const delimiter of delimitersIn(body, params.boundary)) {
    // Where a part ends is unknown until the next one begins.
    if (parts.length > 0) parts.push(endingAt(parts.pop()!, delimiter.start));
    if (delimiter.isLast) break;
    if (parts.length === MAX_PARTS) return undefined;
    const part = await splitEntity({ ...body, start: delimiter.end });
    parts.push(part);
    if (isLine(part)) continue;
    if (place !== undefined || !(isMixed(part) || (await protectionOf(part)))) return undefined;
    place = parts.length - 1;
  }
  if (place === undefined) return undefined;
  const [letter] = parts.splice(place, 1);
  if (!isMixed(letter!)) return { letter: letter!, lines: parts };
  const inner = await unwrapGatewayNotice(letter!, gateways - 1);
  return inner && { letter: inner.letter, lines: [...parts, ...inner.lines] };
}
