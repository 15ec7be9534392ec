import type { Locator } from 'playwright-core';

/** Drops files and folders on an element of the window, as if dragged from another program. */
export async function dropFiles(place: Locator, files: readonly string[]): Promise<void> {
  const browser = await place.page().context().newCDPSession(place.page());
  const { x, y } = (await place.boundingBox())!;
  const event = { x: x + 5, y: y + 5, data: { items: [], files: [...files], dragOperationsMask: 1 } };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', { type, ...event });
  }
  await browser.detach();
}
