/** Letters that are too wide are zoomed out, but not below this text size. The user can scroll to the rest. */
const SMALLEST_TEXT_PX = 11;
/** Smallest zoom for letters without text, such as a single picture. */
const SMALLEST_ZOOM = 0.5;
/** Number of text nodes that `textSize` examines. */
const MOST_TEXTS = 500;

/** Returns the font size, in pixels, of most of the text. Undefined if there is no visible text. */
function textSize(page: Document): number | undefined {
  const lengths = new Map<number, number>();
  const texts = page.createTreeWalker(page.documentElement, NodeFilter.SHOW_TEXT);
  for (let seen = 0; seen < MOST_TEXTS && texts.nextNode();) {
    const { data, parentElement } = texts.currentNode as Text;
    const length = data.trim().length;
    if (!length || !parentElement?.checkVisibility()) continue;
    seen++;
    const size = Number.parseFloat(page.defaultView!.getComputedStyle(parentElement).fontSize);
    lengths.set(size, (lengths.get(size) ?? 0) + length);
  }
  return [...lengths].sort(([, one], [, other]) => other - one)[0]?.[0];
}

/** Zooms out if the content is wider than the page. */
export function fitWidth(page: Document): void {
  const root = page.documentElement;
  root.style.zoom = '';
  const zoom = root.clientWidth / root.scrollWidth;
  if (!(zoom < 1)) return;
  const size = textSize(page);
  const smallest = size ? Math.min(1, SMALLEST_TEXT_PX / size) : SMALLEST_ZOOM;
  root.style.zoom = String(Math.max(zoom, smallest));
}

/** Sizes of each letter after it was fitted last, as returned by `measure`. */
const fitted = new WeakMap<Element, string>();

/** Makes a frame as high as its letter, so that the panel around the frame scrolls instead of the frame. */
export function fitFrame(frame: HTMLIFrameElement): void {
  const page = frame.contentDocument;
  const holder = frame.parentElement;
  // A hidden tab has no size, so nothing can be measured.
  if (!page || !holder || frame.clientWidth === 0) return;
  const root = page.documentElement;
  const measure = (): string =>
    [frame.clientWidth, root.scrollWidth, root.scrollHeight, root.offsetHeight].join(' ');
  // Skip the steps below if no size has changed, as when the tab is just shown again. Each of them lays out the whole letter.
  if (fitted.has(root) && fitted.get(root) === measure()) return;
  // Keep the old height while measuring, or else the panel around would lose its scroll position.
  holder.style.minHeight = `${frame.offsetHeight}px`;
  // Some letters are as high as their frame, so set it to 0 to measure their own height.
  frame.style.height = '0';
  root.style.setProperty('overflow', 'hidden', 'important');
  fitWidth(page);
  frame.style.height = `${root.scrollHeight}px`;
  root.style.overflow = '';
  // If the letter is still too wide, add the height of the horizontal scroll bar.
  frame.style.height = `${root.scrollHeight + frame.clientHeight - root.clientHeight}px`;
  holder.style.minHeight = '';
  fitted.set(root, measure());
}
