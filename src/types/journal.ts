import type { ErrorMsg } from './errors';
import type { FileFacts } from './fileInfo';

export type JournalLevel = 'info' | 'error';

export interface JournalSettings {
  /** Size limit of one journal file in kilobytes. */
  readonly maxsize: number;
  readonly level: JournalLevel;
}

/** One line of a journal file. `id` is the line number, starting at 0. */
export interface JournalEntry extends ErrorMsg {
  readonly id: string;
  readonly level: string;
}

export interface ReadJournalRequest {
  /** Undefined for the current journal. */
  readonly filepath?: string;
}

/** The newest part of a journal file, so that the first rows show at once. `readJournalPart` returns the older parts. */
export interface JournalContents {
  readonly data?: {
    readonly filepath: string;
    /** State of the file when it was read. */
    readonly facts?: FileFacts;
    /** Number of valid lines. If a line is damaged, the journal is only read up to that line. */
    readonly lineCount: number;
    readonly newest: JournalPart;
  };
  readonly errorMsg?: ErrorMsg;
}

/** Complete lines of a journal file, compressed with gzip, which makes the transfer between processes ten times faster. */
export interface JournalPart {
  readonly bytes: Uint8Array;
  /** Byte offset of the first of these lines in the file. */
  readonly start: number;
}

/** Asks for the lines before the byte offset `end` of a journal file. */
export interface JournalPartRequest {
  readonly filepath: string;
  readonly end: number;
}

export interface JournalExport {
  /** Ids of the chosen entries, or "copyAll" for the whole file. */
  readonly entries: readonly string[] | 'copyAll';
  readonly originFilepath: string;
  /** State of an archived journal file when it was read. If it has changed since, the ids no longer fit, and the export fails. */
  readonly facts?: FileFacts;
  /** Writes to a new temporary folder instead of asking the user for a path. */
  readonly createTmpFile: boolean;
}
