/**
 * Shows documents for printing, one below the other as if each were alone: neither its styles nor what it leaves open reaches the
 * next one, and nothing stands outside its own place. Letters and pictures are made fit for paper here, since nobody else can look
 * into those places. Resolves when the pictures are there.
 */
export async function showEach(documents: readonly string[]): Promise<void> {
  const pictures: HTMLImageElement[] = [];
  const pale: HTMLElement[] = [];
  for (const text of documents) {
    const root = document.adoptNode(new DOMParser().parseFromString(text, 'text/html').documentElement);
    // Styles inside may move their host, so its place is held by another element.
    const place = document.createElement('div');
    place.style.contain = 'paint';
    const host = place.appendChild(document.createElement('div'));
    host.attachShadow({ mode: 'closed' }).append(root);
    document.body.append(place);
    for (const picture of root.querySelectorAll('img')) {
      picture.loading = 'eager';
      pictures.push(picture);
    }
    // White letters stand on a dark ground. Paper gets none, and the browser would print them in a grey that is hard to read.
    for (const part of root.querySelectorAll<HTMLElement>('body, body *')) {
      const { color, printColorAdjust } = getComputedStyle(part);
      if (/^rgb\(2\d\d, 2\d\d, 2\d\d\)$/.test(color) && printColorAdjust !== 'exact') pale.push(part);
    }
  }
  for (const part of pale) part.style.setProperty('color', 'black', 'important');
  await Promise.allSettled(pictures.map((picture) => picture.decode()));
  // Otherwise nobody could read the words around a large one: all of its document would be made as much smaller.
  const room = document.body.clientWidth;
  for (const picture of pictures)
    if (picture.offsetWidth > room) picture.style.zoom = String(room / picture.offsetWidth);
}
