import { PATH_TO_LOG_FILE } from '../../constants/paths';
import type { JournalSettings } from '../../types/journal';
import { JournalWriter } from './JournalWriter';

export { findMostRecentFile, getLastJournalFilename } from './lastJournalFile';
export { readJournalFile, readJournalPart } from './readJournalFile';
export { copyJournal, saveEntriesToFile } from './saveEntriesToFile';

/** The journal of this process. Its file is opened for the first line. */
export const logger = new JournalWriter(PATH_TO_LOG_FILE);

/** Applies new settings to this process at once; the others take them at their next start. */
export const changeJournalLimits = (settings?: JournalSettings): void => logger.change(settings);
