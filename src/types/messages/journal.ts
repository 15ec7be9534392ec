import type { ErrorMsg, ServiceResult } from '../errors';
import type { FileInfo } from '../fileInfo';
import type {
  JournalContents,
  JournalExport,
  JournalPart,
  JournalPlace,
  JournalSettings,
  ReadJournalRequest,
} from '../journal';

/** What a page asks about the journal. */
export interface JournalRequests {
  getJournalFileInfo(): ServiceResult<FileInfo>;
  changeJournalSettings(settings: JournalSettings): { errorMsg?: ErrorMsg };
  readJournal(request: ReadJournalRequest): JournalContents;
  readJournalPart(place: JournalPlace): JournalPart;
  /** Nothing when the user has chosen no file. */
  chooseJournalArchive(): FileInfo | undefined;
  /** The path of the new file; an empty one when the user has chosen none. */
  saveJournalEntries(request: JournalExport): ServiceResult<string>;
}
