/**
 * Acts at once, or while something is pressed, when it is let go: what is laid out anew under a pressed pointer moves away from it,
 * and the click is lost.
 */
export function whenReleased(act: () => void): void {
  if (document.querySelector(':active')) addEventListener('pointerup', act, { once: true, capture: true });
  else act();
}
