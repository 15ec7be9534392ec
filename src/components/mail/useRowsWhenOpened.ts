import { type RefObject, useEffect, useRef } from 'react';
import { readRows, selectShowsThreads } from '../../store/mail/letters/chosenLetters';
import type { ActionLetters } from '../../store/mail/letters/withConversations';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { MailMessage } from '../../types/mailMessage';
import { useValueWhenOpened } from '../common/dialogs/useValueWhenOpened';

interface AskedRows {
  readonly rows: readonly MailMessage[];
  /** Resolves with all letters of the rows. Undefined before the dialog opens for the first time. */
  readonly taken: RefObject<Promise<ActionLetters> | undefined>;
  /** Whether a row may be a conversation with several letters. */
  readonly areThreads: boolean;
}

/**
 * Returns the chosen rows and their letters as they are when a dialog or panel opens. Later changes in the list do not affect
 * them.
 */
export function useRowsWhenOpened(chosen: readonly MailMessage[], isOpen: boolean): AskedRows {
  const dispatch = useAppDispatch();
  const rows = useValueWhenOpened(chosen, isOpen);
  const taken = useRef<Promise<ActionLetters>>(undefined);
  useEffect(() => {
    if (!isOpen) return;
    taken.current = dispatch(readRows(rows));
    // Prevents an unhandled rejection. The failure is reported when the user confirms the dialog.
    taken.current.catch(() => {});
  }, [dispatch, isOpen, rows]);
  // `chainLength` is undefined for a letter that is open beside the list. Its conversation may have several letters.
  const areThreads = useAppSelector(selectShowsThreads) && rows.some(({ chainLength }) => chainLength !== 1);
  return { rows, taken, areThreads };
}
