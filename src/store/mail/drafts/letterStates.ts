import type { MailMessage } from '../../../types/mailMessage';

export type DraftRow = Pick<MailMessage, 'id' | 'Folder_ID' | 'Message_ID'>;

/** What the store has of a letter, or what the letter began with. */
interface Kept {
  readonly print: string;
  /** How the stored draft is kept; nothing while there is none. */
  readonly encrypt?: boolean;
  /** Where it stands. */
  readonly row?: DraftRow;
}

/** What goes on with a letter that is being written, by the key of its tab. The tab may be closed meanwhile. */
export interface LetterState {
  readonly kept?: Kept;
  /** The last save. Saves go one after another: a later one has to know the row of the one before. */
  readonly saving?: Promise<unknown>;
  /** While the letter is on its way, and for good once it has gone out; true then. */
  readonly sending?: Promise<boolean>;
  /** It has gone out: closing its tab keeps no draft. */
  readonly isSent?: boolean;
  /** What notes the letter every few seconds. */
  readonly noting?: ReturnType<typeof setInterval>;
  /** The print of the letter that could not be kept when its tab was closed. */
  readonly refused?: string;
  /** The same for the end of the program. */
  readonly refusedAtEnd?: string;
}

const states = new Map<string, LetterState>();

export const letterState = (index: string): LetterState => states.get(index) ?? {};

export const changeLetterState = (index: string, changes: LetterState): void =>
  void states.set(index, { ...states.get(index), ...changes });

export const dropLetterState = (index: string): void => void states.delete(index);

export const isAnyBeingSent = (): boolean =>
  Array.from(states.values()).some(({ sending }) => sending !== undefined);
