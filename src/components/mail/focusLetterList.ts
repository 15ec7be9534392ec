import { focusList } from '../common/keyboard/focusList';

/** Focuses the list of letters after some were moved or deleted. */
export const focusLetterList = (): void => focusList('Письма');
