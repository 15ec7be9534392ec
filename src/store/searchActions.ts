import { createAction } from '@reduxjs/toolkit';

/**
 * The user searches in the tab with this route. Slices with lists store the text or reset their filter, and clear the selection.
 */
export const applySearch = createAction<{ readonly route: string; readonly text: string }>('applySearch');
/** The user clears the search box. This also removes the filter of a list. */
export const clearSearch = createAction<{ readonly route: string }>('clearSearch');
