/**
 * Calls `act` now, or after the mouse button is released if it is pressed. If the layout changed during the press, the clicked
 * element could move away from the pointer, and the click would be lost.
 */
export function afterPointerUp(act: () => void): void {
  if (document.querySelector(':active')) addEventListener('pointerup', act, { once: true, capture: true });
  else act();
}
