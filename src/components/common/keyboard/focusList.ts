import { focusShown } from './focusShown';

/**
 * Focuses the list with this `label`, so that the arrow keys work there after rows were removed. Waits until a closing menu or
 * dialog has restored the focus.
 */
export const focusList = (label: string): void =>
  void setTimeout(() => focusShown(`[role=grid][aria-label="${label}"]`));
