import { createAction } from '@reduxjs/toolkit';

/**
 * The user searches in the tab with this route. `user.searchString` stores the text. Most slices with lists also clear their
 * selection; that of letters puts the text into its filter, and that of the journal resets its filter.
 */
export const applySearch = createAction<{ readonly route: string; readonly text: string }>('applySearch');
/** The user clears the search box. This also removes the filter of a list. */
export const clearSearch = createAction<{ readonly route: string }>('clearSearch');
