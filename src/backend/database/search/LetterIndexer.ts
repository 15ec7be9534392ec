import { Autosynchronizer } from '../../Autosynchronizer';
import type { Store } from '../Store';
import { indexLetters } from './indexLetters';
import { mergeIndex } from './mergeIndex';

/** Pause after an indexing step. It is as long as the step, so that other work and other writers get half of the time. */
const NEXT_STEP_MS = 50;
const NEXT_LOOK_MS = 5000;

/** Brings the search index up to date in short steps while the program runs, and clears it of deleted letters. */
export class LetterIndexer extends Autosynchronizer {
  constructor(store: Store) {
    super(NEXT_LOOK_MS);
    this.syncCallback = () => {
      this.setSyncGapVal(NEXT_LOOK_MS);
      if (indexLetters(store) || mergeIndex(store)) this.setSyncGapVal(NEXT_STEP_MS);
    };
  }
}
