import { PATH_TO_LOG_FILE } from '../../constants/paths';
import type { JournalSettings } from '../../types/journal';
import { dataBase } from '../singletons';
import { JournalWriter } from './JournalWriter';

export { findMostRecentFile, getLastJournalFilename } from './lastJournalFile';
export { readJournalFile, readJournalPart } from './readJournalFile';
export { copyJournal, saveEntriesToFile } from './saveEntriesToFile';

/** The journal of this process. Size limit and level are those stored when it started. */
export const logger = new JournalWriter(PATH_TO_LOG_FILE, dataBase.getJournalSettings()[0]);

/** Applies new settings to this process at once; the others take them at their next start. */
export const changeJournalLimits = (settings: JournalSettings): void => logger.change(settings);
