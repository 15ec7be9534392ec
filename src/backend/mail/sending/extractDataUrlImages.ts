import { createHash } from 'node:crypto';
import type { NewAttachment } from '../../../../platform/mail/mime/composeMessage';

/** Matches an image up to its Base64 data, which may be too long for a regular expression. */
const DATA_URL_IMAGE =
  /<img\b(?:(?!<img\b)[^>])*?\bsrc=(["'])data:(image\/([a-z]+)(?![a-z])[^;,"']*);base64,/gi;

/**
 * Turns images that the HTML contains as `data:` URLs into parts of the letter, because most mail programs do not show such
 * URLs.
 */
export function extractDataUrlImages(html: string) {
  const pictures = new Map<string, NewAttachment>();
  let text = '';
  let done = 0;
  for (const { 0: start, 1: quote, 2: mimeType, 3: ending, index } of html.matchAll(DATA_URL_IMAGE)) {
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
