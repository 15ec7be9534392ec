import { toPixels } from './toPixels';

const WIDEST = 800;
/** Higher ones push what follows out of sight. */
export const HIGHEST_PICTURE_PX = 1200;

const givenSize = (element: HTMLElement, name: 'width' | 'height'): string =>
  element.style[name] || (element.getAttribute(name)?.trim() ?? '');

/** How wide a picture, table or cell makes itself; nothing where that depends on what it stands in. */
export const widthOf = (element: HTMLElement): number => toPixels(givenSize(element, 'width'), NaN) || 0;

const isShare = (element: HTMLElement): boolean =>
  /^(100|[1-9]?\d)(\.\d+)?%$/.test(givenSize(element, 'width'));

/** Puts the size where it was, but one that would make the other follow the picture stands in a style. */
function put(from: HTMLElement, to: HTMLElement, name: 'width' | 'height', isAlone: boolean): void {
  const given = givenSize(from, name);
  if (!from.style[name] && !isAlone) to.setAttribute(name, given);
  else to.style.setProperty(name, /\d$/.test(given) ? `${given}px` : given);
}

export function copyWidth(from: HTMLElement, to: HTMLElement): void {
  const width = widthOf(from);
  if ((width > 0 && width <= WIDEST) || isShare(from)) put(from, to, 'width', false);
}

/** A picture that is too wide or too high has the size that it brings, as far as there is room. */
export function copyPictureSize(from: HTMLElement, to: HTMLElement): void {
  const width = widthOf(from);
  const height = toPixels(givenSize(from, 'height'), NaN);
  const isTooLarge = width > WIDEST || height > HIGHEST_PICTURE_PX;
  const hasWidth = !isTooLarge && (width > 0 || isShare(from));
  if (hasWidth) put(from, to, 'width', false);
  if (!isTooLarge && height > 0) put(from, to, 'height', !hasWidth);
  else to.style.cssText += `; max-height: ${HIGHEST_PICTURE_PX}px; object-fit: contain`;
  // Other ways to fit it could hide parts of it.
  if (from.style.objectFit === 'contain') to.style.objectFit = 'contain';
}
