import type { ErrorMsg } from './errors';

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
  /** The tab that reads, to be marked when reading fails. */
  readonly fullRoute: string;
}

export interface JournalContents {
  readonly data?: { readonly journalFile: JournalEntry[]; readonly filepath: string };
  readonly errorMsg?: ErrorMsg;
}
