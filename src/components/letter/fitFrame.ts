/** Letters are made smaller until they fit, but not so small that nobody can read them: the rest is scrolled to. */
const SMALLEST_TEXT_PX = 11;
/** For letters that are pictures alone. */
const SMALLEST_ZOOM = 0.5;
/** Enough to know what most of a letter is written in. */
const MOST_TEXTS = 500;

/** The size of most letters in a page, footnotes and headings aside. */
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

/** Shrinks what is wider than its page. */
export function fitWidth(page: Document): void {
  const root = page.documentElement;
  root.style.zoom = '';
  const zoom = root.clientWidth / root.scrollWidth;
  if (!(zoom < 1)) return;
  const size = textSize(page);
  const smallest = size ? Math.min(1, SMALLEST_TEXT_PX / size) : SMALLEST_ZOOM;
  root.style.zoom = String(Math.max(zoom, smallest));
}

/** What each letter has measured since it was fitted last. */
const fitted = new WeakMap<Element, string>();

/** Gives a frame the size of its letter, so that the letter scrolls together with what stands around it. */
export function fitFrame(frame: HTMLIFrameElement): void {
  const page = frame.contentDocument;
  const holder = frame.parentElement;
  // In a tab that is not shown nothing has a size.
  if (!page || !holder || frame.clientWidth === 0) return;
  const root = page.documentElement;
  const measure = (): string =>
    [frame.clientWidth, root.scrollWidth, root.scrollHeight, root.offsetHeight].join(' ');
  // Nothing has changed when the letter's tab is merely shown again. Each step below lays the whole letter out anew.
  if (fitted.has(root) && fitted.get(root) === measure()) return;
  // What stands below must not move up in the meantime: the place that was scrolled to would be lost.
  holder.style.minHeight = `${frame.offsetHeight}px`;
  // Some letters are as high as their page: they grow with it.
  frame.style.height = '0';
  root.style.setProperty('overflow', 'hidden', 'important');
  fitWidth(page);
  frame.style.height = `${root.scrollHeight}px`;
  root.style.overflow = '';
  // What is still too wide has a bar at its foot.
  frame.style.height = `${root.scrollHeight + frame.clientHeight - root.clientHeight}px`;
  holder.style.minHeight = '';
  fitted.set(root, measure());
}
