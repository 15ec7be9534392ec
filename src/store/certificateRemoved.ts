import { createAction, prepareAutoBatched } from '@reduxjs/toolkit';
import type { PkiItem } from '../types/pkiItem';

/**
 * A certificate has left its store. Every slice that holds it as somebody's choice answers by letting go of it.
 * When thousands go, the window is drawn anew for many of them together.
 */
export const certificateRemoved = createAction('certificateRemoved', prepareAutoBatched<PkiItem>());
