/** Letters are made smaller until they fit, but not so small that nobody can read them: the rest is scrolled to. */
const SMALLEST_ZOOM = 0.5;

/** Shrinks what is wider than its page. */
export function fitWidth({ documentElement: root }: Document): void {
  root.style.zoom = '';
  const zoom = root.clientWidth / root.scrollWidth;
  if (zoom < 1) root.style.zoom = String(Math.max(zoom, SMALLEST_ZOOM));
}

/** Gives a frame the size of its letter, so that the letter scrolls together with what stands around it. */
export function fitFrame(frame: HTMLIFrameElement): void {
  const page = frame.contentDocument;
  const holder = frame.parentElement;
  // In a tab that is not shown nothing has a size.
  if (!page || !holder || frame.clientWidth === 0) return;
  // What stands below must not move up in the meantime: the place that was scrolled to would be lost.
  holder.style.minHeight = `${frame.offsetHeight}px`;
  // Some letters are as high as their page: they grow with it.
  frame.style.height = '0';
  const root = page.documentElement;
  root.style.overflow = 'hidden';
  fitWidth(page);
  frame.style.height = `${root.scrollHeight}px`;
  root.style.overflow = '';
  // What is still too wide has a bar at its foot.
  frame.style.height = `${root.scrollHeight + frame.clientHeight - root.clientHeight}px`;
  holder.style.minHeight = '';
}
