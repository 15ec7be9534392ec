import { type RefObject, useEffect, useRef } from 'react';
import { readRows, selectShowsThreads } from '../../store/mail/letters/chosenLetters';
import type { Taken } from '../../store/mail/letters/withConversations';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { MailMessage } from '../../types/mailMessage';
import { useWhenOpened } from '../common/dialogs/useWhenOpened';

interface AskedRows {
  readonly rows: readonly MailMessage[];
  /** Nothing before the first question. */
  readonly taken: RefObject<Promise<Taken> | undefined>;
  /** Some may stand for several letters. */
  readonly areThreads: boolean;
}

/** What a question or panel is about: rows of the list with all their letters, as they are when it opens. */
export function useAskedRows(chosen: readonly MailMessage[], isOpen: boolean): AskedRows {
  const dispatch = useAppDispatch();
  const rows = useWhenOpened(chosen, isOpen);
  const taken = useRef<Promise<Taken>>(undefined);
  useEffect(() => {
    if (!isOpen) return;
    taken.current = dispatch(readRows(rows));
    // Whoever says yes is told.
    taken.current.catch(() => {});
  }, [dispatch, isOpen, rows]);
  // Of a letter that stands open the length of its conversation is not known here.
  const areThreads = useAppSelector(selectShowsThreads) && rows.some(({ chainLength }) => chainLength !== 1);
  return { rows, taken, areThreads };
}
