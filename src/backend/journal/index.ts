import { PATH_TO_LOG_FILE } from '../../constants/paths';
import { JournalWriter } from './JournalWriter';

export { findMostRecentFile, getLastJournalFilename } from './lastJournalFile';
export { readJournalFile, readJournalPart } from './readJournalFile';
export { copyJournal, JOURNAL_HAS_CHANGED, saveEntriesToFile } from './saveEntriesToFile';

/** The journal of this process. Its file is opened when the first line is written. */
export const logger = new JournalWriter(PATH_TO_LOG_FILE);
