import { createHash } from 'node:crypto';
import type { NewAttachment } from '../../../../platform/mail/mime/composeMessage';

/** Up to where the picture begins; it may be far too long for an expression to match. */
const WRITTEN_OUT = /<img\b(?:(?!<img\b)[^>])*?\bsrc=(["'])data:(image\/([a-z]+)(?![a-z])[^;,"']*);base64,/gi;

/**
 * Pictures copied from web pages can stand in the text itself, where most mail programs show none of them: each becomes a part
 * of the letter.
 */
export function extractDataUrlImages(html: string) {
  const pictures = new Map<string, NewAttachment>();
  let text = '';
  let done = 0;
  for (const { 0: start, 1: quote, 2: mimeType, 3: ending, index } of html.matchAll(WRITTEN_OUT)) {
    const begin = index + start.length;
    const end = html.indexOf(quote!, begin);
    if (end < 0) break;
    const content = Buffer.from(html.slice(begin, end), 'base64');
    const contentID = createHash('sha256').update(content).digest('hex').slice(0, 32);
    const filename = `image${pictures.size + 1}.${ending!.toLowerCase()}`;
    if (!pictures.has(contentID)) pictures.set(contentID, { filename, mimeType, contentID, content });
    text += `${html.slice(done, html.indexOf('data:', index))}cid:${contentID}`;
    done = end;
  }
  return { html: text + html.slice(done), pictures: [...pictures.values()] };
}
