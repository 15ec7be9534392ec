import type { ErrorMsg, ServiceResult } from '../errors';
import type { FileInfo } from '../fileInfo';
import type {
  JournalContents,
  JournalExport,
  JournalPart,
  JournalPartRequest,
  JournalSettings,
  ReadJournalRequest,
} from '../journal';

export interface JournalRequests {
  getJournalFileInfo(): ServiceResult<FileInfo>;
  changeJournalSettings(settings: JournalSettings): { errorMsg?: ErrorMsg };
  readJournal(request: ReadJournalRequest): JournalContents;
  readJournalPart(place: JournalPartRequest): JournalPart;
  /** Asks the user for a journal file. Returns undefined if they cancel. */
  chooseJournalArchive(): FileInfo | undefined;
  /** Returns the path of the new file, or an empty string if the user cancels. */
  saveJournalEntries(request: JournalExport): ServiceResult<string>;
}
