import { createAction, prepareAutoBatched } from '@reduxjs/toolkit';
import type { PkiItem } from '../types/pkiItem';

/**
 * Dispatched when a certificate is removed from its store: slices clear it where the user has chosen it for signing.
 * Auto-batched, because thousands may be removed at once.
 */
export const certificateRemoved = createAction('certificateRemoved', prepareAutoBatched<PkiItem>());
