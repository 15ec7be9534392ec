import type { FocusEvent, SyntheticEvent } from 'react';

/**
 * A panel gives the focus back when it closes. A list that opens whenever its field gets the focus would then cover what lies
 * below, and nobody has asked for it.
 */
export const isBackFromPanel = (event: SyntheticEvent): boolean =>
  event.type === 'focus' && (event as FocusEvent).relatedTarget?.closest('.MuiModal-root') != null;
