import { MAX_PART_HEADER, splitEntity, structuredField, type Entity } from '../mime/fields';
import { fileNameOf, protectionOf } from './protectionOf';
import { delimitersIn } from './signedParts';

function isUnnamedText(part: Entity): boolean {
  const { value: type } = structuredField(part, 'content-type');
  const { value: disposition } = structuredField(part, 'content-disposition');
  return /^(text\/(plain|html))?$/i.test(type) && !/^attachment$/i.test(disposition) && !fileNameOf(part);
}

/** A letter with more parts is not unwrapped: gateways add only a few, and reading thousands of headers takes too long. */
const MAX_PARTS = 10;

/** One each for a mailing list, the sender's gateway and the recipient's gateway. */
const MAX_GATEWAYS = 3;

const isMixed = (part: Entity): boolean =>
  /^multipart\/mixed$/i.test(structuredField(part, 'content-type').value);

interface LetterAmongLines {
  readonly letter: Entity;
  /** Text around the letter, neither signed nor encrypted. */
  readonly lines: readonly Entity[];
}

const endingAt = (part: Entity, end: number): Entity => ({ ...part, body: { ...part.body, end } });

/**
 * Finds the protected letter among texts that were added by mail gateways, such as "External sender", or by people who forward
 * it. Several gateways may have wrapped the letter one after another. Returns undefined if there are other parts.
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
    // A part ends where the next boundary begins.
    if (parts.length > 0) parts.push(endingAt(parts.pop()!, delimiter.start));
    if (delimiter.isLast) break;
    if (parts.length === MAX_PARTS) return undefined;
    const part = await splitEntity({ ...body, start: delimiter.end }, MAX_PART_HEADER);
    parts.push(part);
    if (isUnnamedText(part)) continue;
    if (place !== undefined || !(isMixed(part) || (await protectionOf(part)))) return undefined;
    place = parts.length - 1;
  }
  if (place === undefined) return undefined;
  const [letter] = parts.splice(place, 1);
  if (!isMixed(letter!)) return { letter: letter!, lines: parts };
  const inner = await unwrapGatewayNotice(letter!, gateways - 1);
  return inner && { letter: inner.letter, lines: [...parts, ...inner.lines] };
}
