import { createAction } from '@reduxjs/toolkit';

export interface ClosedTab {
  /** The first word of the closed tab's route: "processFileTab" of "/processFileTab/:3". */
  readonly route: string;
  /** Last part of the route without the colon: "3" in "/processFileTab/:3". "0" if there is none. */
  readonly index: string;
}

/** Dispatched after a tab is closed. Slices delete the data that they store for this tab. */
export const deleteTabData = createAction<ClosedTab>('deleteTabData');
