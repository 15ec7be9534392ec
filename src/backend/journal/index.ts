import { PATH_TO_LOG_FILE } from '../../constants/paths';
import { JournalWriter } from './JournalWriter';

export { findMostRecentFile, getLastJournalFilename } from './lastJournalFile';
export { readJournalFile, readJournalPart } from './readJournalFile';
export { copyJournal, JOURNAL_HAS_CHANGED, saveEntriesToFile } from './saveEntriesToFile';

/** Writes to the journal, which all processes share. Its file is only open while a line is written. */
export const logger = new JournalWriter(PATH_TO_LOG_FILE);
