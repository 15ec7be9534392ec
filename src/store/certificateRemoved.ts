import { createAction } from '@reduxjs/toolkit';
import type { PkiItem } from '../types/pkiItem';

/** A certificate has left its store. Every slice that holds it as somebody's choice answers by letting go of it. */
export const certificateRemoved = createAction<PkiItem>('certificateRemoved');
