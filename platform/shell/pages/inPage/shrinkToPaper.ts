/** Shrinks what is wider than the paper, or else it would be cut off. */
export function shrinkToPaper(): void {
  const { documentElement, body } = document;
  const shrink = (part: HTMLElement, { clientWidth, scrollWidth }: Element): void => {
    if (clientWidth > 0 && clientWidth < scrollWidth) part.style.zoom = String(clientWidth / scrollWidth);
  };
  for (const part of body.querySelectorAll<HTMLElement>(':scope > div')) shrink(part, part);
  // Not the root element, or else the page margins would shrink, too.
  shrink(body, documentElement);
}
