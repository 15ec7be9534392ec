import type { MailMessage } from '../../../types/mailMessage';

export type DraftRow = Pick<MailMessage, 'id' | 'Folder_ID' | 'Message_ID'>;

/** The last stored version of a letter, or its initial state if it was never stored. */
interface Kept {
  readonly print: string;
  /**
   * Whether the stored draft is to be encrypted when it is sent. Such a draft is not stored on the server. Undefined if no draft
   * is stored.
   */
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
  /** The letter was sent, so no draft is stored when its tab is closed. */
  readonly isSent?: boolean;
  /** The timer of `startAutosave`. */
  readonly noting?: ReturnType<typeof setInterval>;
  /**
   * Fingerprint of the letter when its tab was closed but it could not be stored. If the user closes the tab again without a
   * change, the letter is discarded.
   */
  readonly refused?: string;
  /**
   * Fingerprint of the letter when the program was to end but the letter could not be stored. If the user ends the program again
   * without a change, it ends without storing the letter.
   */
  readonly refusedAtEnd?: string;
}

const states = new Map<string, LetterState>();

export const letterState = (index: string): LetterState => states.get(index) ?? {};

export const changeLetterState = (index: string, changes: LetterState): void =>
  void states.set(index, { ...states.get(index), ...changes });

export const dropLetterState = (index: string): void => void states.delete(index);

export const isAnyBeingSent = (): boolean =>
  Array.from(states.values()).some(({ sending }) => sending !== undefined);
