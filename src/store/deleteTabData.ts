import { createAction } from '@reduxjs/toolkit';

export interface ClosedTab {
  /** The first word of the closed tab's route: "processFileTab" of "/processFileTab/:3". */
  readonly route: string;
  /** What the route ends in after its ":", or "0". */
  readonly index: string;
}

/** A tab has been closed. Every slice answers by dropping what it kept for that tab. */
export const deleteTabData = createAction<ClosedTab>('deleteTabData');
