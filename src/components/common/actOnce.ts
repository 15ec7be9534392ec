import type { MouseEvent } from 'react';

/**
 * For a row of buttons: the second half of a double click does nothing. The first one may have closed what the buttons belong
 * to, and other buttons now stand under the pointer.
 */
export const actOnce = {
  onClickCapture: (event: MouseEvent): void => {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  },
};
