import type { FocusEvent, SyntheticEvent } from 'react';

/**
 * Whether a field has got the focus back from a dialog or panel that closes. Fields that open a list of suggestions on focus must
 * not do so then, because the list would cover the lines below.
 */
export const isFocusRestored = (event: SyntheticEvent): boolean =>
  event.type === 'focus' && (event as FocusEvent).relatedTarget?.closest('.MuiModal-root') != null;
