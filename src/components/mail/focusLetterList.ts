import { focusShown } from '../common/keyboard/focusShown';

/**
 * After a deletion, focuses the list, so that the arrow keys work there. Waits until a closing menu or dialog has restored the
 * focus.
 */
export const focusLetterList = (): void =>
  void setTimeout(() => focusShown('[role=grid][aria-label="Письма"]'));
