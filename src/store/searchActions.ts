import { createAction } from '@reduxjs/toolkit';

/**
 * What happens in the search box of the tab with this route. Every slice with lists answers in its own way: it keeps
 * the text, drops its filter, lets go of what was ticked and selected.
 */
export const applySearch = createAction<{ readonly route: string; readonly text: string }>('applySearch');
/** The cross of the box. Nothing else is let go of. */
export const clearSearch = createAction<{ readonly route: string }>('clearSearch');
