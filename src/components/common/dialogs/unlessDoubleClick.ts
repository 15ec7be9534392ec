/**
 * For the `onClose` of dialogs, panels and menus: the second half of a double click on the button that opened one lands
 * beside it, and is no wish to close. Also for buttons that open something new each time.
 */
export const unlessDoubleClick =
  (close: () => void) =>
  (event: object): void => {
    const { detail = 0 } = event as { readonly detail?: number };
    if (detail < 2) close();
  };
