import type { MouseEvent } from 'react';

/**
 * For a row of buttons or an entry of a menu: the second half of a double click does nothing. It would do the same again, or
 * press what stands under the pointer now that the first one has closed what the buttons belong to.
 */
export const ignoreDoubleClick = {
  onClickCapture: (event: MouseEvent): void => {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  },
};
