/**
 * Puts documents one below the other for printing, and resolves when their pictures are loaded. Each is
 * in a closed shadow root, so that its styles and unclosed tags cannot affect the others. No other code
 * can reach into it, so pale text and wide pictures are adapted to paper here.
 */
export async function arrangeForPrinting(documents: readonly string[]): Promise<void> {
  const pictures: HTMLImageElement[] = [];
  const pale: HTMLElement[] = [];
  for (const text of documents) {
    const root = document.adoptNode(new DOMParser().parseFromString(text, 'text/html').documentElement);
    // Styles in the document may move `host`, so an outer element clips it.
    const place = document.createElement('div');
    place.style.contain = 'paint';
    const host = place.appendChild(document.createElement('div'));
    host.attachShadow({ mode: 'closed' }).append(root);
    document.body.append(place);
    for (const picture of root.querySelectorAll('img')) {
      picture.loading = 'eager';
      pictures.push(picture);
    }
    // White text has a dark background, which is not printed: the browser would turn such text into a
    // pale grey. It becomes black below.
    for (const part of root.querySelectorAll<HTMLElement>('body, body *')) {
      const { color, printColorAdjust } = getComputedStyle(part);
      if (/^rgb\(2\d\d, 2\d\d, 2\d\d\)$/.test(color) && printColorAdjust !== 'exact') pale.push(part);
    }
  }
  for (const part of pale) part.style.setProperty('color', 'black', 'important');
  await Promise.allSettled(pictures.map((picture) => picture.decode()));
  // Shrinks only the wide pictures. Otherwise `shrinkToPaper` would shrink the whole document, and its
  // text would be too small to read.
  const room = document.body.clientWidth;
  for (const picture of pictures)
    if (picture.offsetWidth > room) picture.style.zoom = String(room / picture.offsetWidth);
}
