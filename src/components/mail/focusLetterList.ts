import { focusShown } from '../common/keyboard/focusShown';

/** After a deletion the arrow keys go on in the list, at the row that took the place. Menus and dialogs restore the focus first. */
export const focusLetterList = (): void =>
  void setTimeout(() => focusShown('[role=grid][aria-label="Письма"]'));
