import type { MouseEvent } from 'react';

/**
 * Props for a row of buttons or a menu entry that ignore the second click of a double click. That click would repeat the action,
 * or hit whatever is under the pointer after the first click has closed a menu or dialog.
 */
export const ignoreDoubleClick = {
  onClickCapture: (event: MouseEvent): void => {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  },
};
