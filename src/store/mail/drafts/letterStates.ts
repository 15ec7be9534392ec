import type { MailMessage } from '../../../types/mailMessage';

export type DraftRow = Pick<MailMessage, 'id' | 'Folder_ID' | 'Message_ID'>;

/** The last stored version of a letter, or its initial state if it was never stored. */
interface Kept {
  readonly print: string;
  /** Whether the stored draft was to be encrypted, and so is kept off the server; undefined if there is none. */
  readonly encrypt?: boolean;
  /** Ids of the stored draft. */
  readonly row?: DraftRow;
}

/** Progress of saving and sending a letter, which can go on after its tab is closed. */
export interface LetterState {
  readonly kept?: Kept;
  /** The last save. Saves run one after another, because each replaces the row of the one before. */
  readonly saving?: Promise<unknown>;
  /** Set while the letter is being sent, and kept if that succeeds. Resolves to whether it was sent. */
  readonly sending?: Promise<boolean>;
  /** A sent letter leaves no draft when its tab is closed. */
  readonly isSent?: boolean;
  /** The timer of `startAutosave`. */
  readonly noting?: ReturnType<typeof setInterval>;
  /**
   * Fingerprint of the letter when it could not be stored on closing its tab. If it is unchanged the next time, the letter is
   * given up.
   */
  readonly refused?: string;
  /** Like `refused`, but for the end of the program. */
  readonly refusedAtEnd?: string;
}

const states = new Map<string, LetterState>();

export const letterState = (index: string): LetterState => states.get(index) ?? {};

export const changeLetterState = (index: string, changes: LetterState): void =>
  void states.set(index, { ...states.get(index), ...changes });

export const dropLetterState = (index: string): void => void states.delete(index);

export const isAnyBeingSent = (): boolean =>
  Array.from(states.values()).some(({ sending }) => sending !== undefined);
