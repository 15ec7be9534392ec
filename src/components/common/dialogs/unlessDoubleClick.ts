/**
 * Wraps the `onClose` of dialogs, panels and menus. If the user opens one with a double click, the second click lands outside of
 * it and must not close it. Also for buttons that create something, so that a double click does so only once.
 */
export const unlessDoubleClick =
  (close: () => void) =>
  (event: object): void => {
    const { detail = 0 } = event as { readonly detail?: number };
    if (detail < 2) close();
  };
