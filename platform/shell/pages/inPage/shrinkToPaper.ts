/** Makes smaller what is wider than the page: on paper nobody can scroll to the rest. */
export function shrinkToPaper(): void {
  const { documentElement, body } = document;
  const shrink = (part: HTMLElement, { clientWidth, scrollWidth }: Element): void => {
    if (clientWidth > 0 && clientWidth < scrollWidth) part.style.zoom = String(clientWidth / scrollWidth);
  };
  for (const part of body.querySelectorAll<HTMLElement>(':scope > div')) shrink(part, part);
  // Not the root element: the margins of the paper would shrink with it.
  shrink(body, documentElement);
}
