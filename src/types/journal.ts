import type { ErrorMsg } from './errors';
import type { FileFacts } from './fileInfo';

export type JournalLevel = 'info' | 'error';

export interface JournalSettings {
  /** Size limit of one journal file in kilobytes. */
  readonly maxsize: number;
  readonly level: JournalLevel;
}

/** One line of the journal; `id` is its place in the file, counted from 0. */
export interface JournalEntry extends ErrorMsg {
  readonly id: string;
  readonly level: string;
}

export interface ReadJournalRequest {
  /** Absent stands for the current journal. */
  readonly filepath?: string;
}

/** A journal is handed over in parts, the newest first, so that its first rows show at once. */
export interface JournalContents {
  readonly data?: {
    readonly filepath: string;
    /** As the file was when it was read. */
    readonly facts?: FileFacts;
    /** Sound lines from the beginning of the file. */
    readonly lineCount: number;
    readonly newest: JournalPart;
  };
  readonly errorMsg?: ErrorMsg;
}

/** Whole lines, compressed with gzip: so they pass between the processes ten times as fast. */
export interface JournalPart {
  readonly bytes: Uint8Array;
  /** Where in the file they begin. */
  readonly start: number;
}

/** The lines of a file that end before this byte. */
export interface JournalPlace {
  readonly filepath: string;
  readonly end: number;
}

export interface JournalExport {
  /** Ids of the chosen entries, or all that the file holds. */
  readonly entries: readonly string[] | 'copyAll';
  readonly originFilepath: string;
  /** What was noted of an archive when it was read: another file in its place has other entries. */
  readonly facts?: FileFacts;
  /** Into a folder of its own below the temp folder, without asking the user. */
  readonly createTmpFile: boolean;
}
