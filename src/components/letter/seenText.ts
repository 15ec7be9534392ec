/** Smaller letters pass for a line. */
const SMALLEST_FONT = 4;
/** So little differ letters from their ground that nobody reads them; of 3 times 255. */
const LEAST_CONTRAST = 48;
/** What is cut to less shows no word. */
const LEAST_SIZE = 3;

interface Area {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

const overlap = (one: Area, other: Area): Area => ({
  left: Math.max(one.left, other.left),
  top: Math.max(one.top, other.top),
  right: Math.min(one.right, other.right),
  bottom: Math.min(one.bottom, other.bottom),
});

const hasRoom = ({ left, top, right, bottom }: Area): boolean =>
  right - left >= LEAST_SIZE && bottom - top >= LEAST_SIZE;

/** Nothing lies left of a page or above it, and nobody looks for what is far to the right. */
const PAGE: Area = { left: 0, top: 0, right: 3000, bottom: Infinity };

/** Red, green, blue and how dense it is; nothing for a colour that is told in another way. */
function channelsOf(color: string): readonly [number, number, number, number] | undefined {
  const [red, green, blue, density = 1] =
    /^rgba?\((.+)\)$/
      .exec(color)?.[1]
      ?.split(/[ ,/]+/)
      .map(Number) ?? [];
  return blue === undefined ? undefined : [red!, green!, blue, density];
}

/** What a browser really draws of a page's text. Each element is measured once. */
export function seenText(page: Document): (text: Text) => boolean {
  const view = page.defaultView!;
  // One range for all texts: a page keeps each range up to date for as long as it exists.
  const range = page.createRange();
  const known = new Map<Element, { readonly area: Area; readonly ground: string | undefined }>();

  /** How much of an element's content is in view, and on what colour; none on a picture. */
  function placeOf(element: Element): { readonly area: Area; readonly ground: string | undefined } {
    const before = known.get(element);
    if (before) return before;
    const { overflowX, overflowY, backgroundColor, backgroundImage } = view.getComputedStyle(element);
    const parent = element.parentElement;
    const around =
      parent && element !== page.body ? placeOf(parent) : { area: PAGE, ground: 'rgb(255, 255, 255)' };
    const isCut = element !== page.body && [overflowX, overflowY].some((flow) => flow !== 'visible');
    const isClear = channelsOf(backgroundColor)?.[3] === 0;
    const place = {
      area: isCut ? overlap(around.area, element.getBoundingClientRect()) : around.area,
      ground: backgroundImage !== 'none' ? undefined : isClear ? around.ground : backgroundColor,
    };
    known.set(element, place);
    return place;
  }

  function isReadable(element: Element, ground: string | undefined): boolean {
    const { color, fontSize } = view.getComputedStyle(element);
    const letters = channelsOf(color);
    const behind = ground && channelsOf(ground);
    if (parseFloat(fontSize) < SMALLEST_FONT || letters?.[3] === 0) return false;
    if (!letters || !behind) return true;
    const difference = [0, 1, 2].reduce((sum, one) => sum + Math.abs(letters[one]! - behind[one]!), 0);
    return difference * letters[3] >= LEAST_CONTRAST;
  }

  return (text) => {
    const element = text.parentElement!;
    if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return false;
    const { area, ground } = placeOf(element);
    if (!isReadable(element, ground)) return false;
    range.selectNodeContents(text);
    return [...range.getClientRects()].some((lines) => hasRoom(overlap(lines, area)));
  };
}
