import { copyPictureSize } from './keptSizes';
import { plainCharacters } from './plainCharacters';
import { toPixels } from './toPixels';

/** Drawings are left out: they can look otherwise elsewhere. */
const BRINGS_ITSELF = /^\s*(cid:|data:image\/(png|jpe?g|gif|webp|bmp|x-icon)[;,])/i;

/** Smaller ones part other things, or tell a sender that his letter was opened. */
const LEAST_PICTURE = 8;

/**
 * A picture as a letter that is signed may hold it. Of one from the web its name remains: nobody sees it here, and its owner can
 * put another one in its place.
 */
export function keptPicture(picture: HTMLElement, page: Document): Node | undefined {
  const source = picture.getAttribute('src') ?? '';
  if (BRINGS_ITSELF.test(source)) {
    const kept = page.createElement('img');
    kept.setAttribute('src', source.trim());
    copyPictureSize(picture, kept);
    return kept;
  }
  const name = plainCharacters(picture.getAttribute('alt') ?? '').trim();
  const isSmall = (['width', 'height'] as const).some(
    (size) => toPixels(picture.style[size] || (picture.getAttribute(size) ?? ''), NaN) < LEAST_PICTURE,
  );
  return source && name && !isSmall ? page.createTextNode(`[${name}]`) : undefined;
}
