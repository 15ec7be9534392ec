/*
 * Connects the deletion dialog to the store. A flag in the mail state opens it, closing clears the
 * flag, and confirming deletes the letters kept in `doomed.taken`.
 */
import {
  deleteChosen,
  selectTargets,
  selectOnlyDeletableForever,
} from '../../../store/mail/letters/chosenLetters';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { useValueWhenOpened } from '../../common/dialogs/useValueWhenOpened';
import { DeleteLettersDialog } from '../DeleteLettersDialog';
import { useRowsWhenOpened } from '../useRowsWhenOpened';

/** Asks before letters of accounts without a trash are deleted, because that cannot be undone. */
export function DeletionConsent() {
  const dispatch = useAppDispatch();
  const isOpen = useAppSelector(({ messages }) => messages.showDeletionConsentDialog);
  // Only its length is used, to tell whether `doomed` is a part of it: with 5 chosen letters of
  // which 2 can only be deleted forever, 2 < 5 sets `isPart`.
  const chosen = useValueWhenOpened(useAppSelector(selectTargets), isOpen);
  const doomed = useRowsWhenOpened(useAppSelector(selectOnlyDeletableForever), isOpen);
  return (
    <DeleteLettersDialog
      count={doomed.rows.length}
      areThreads={doomed.areThreads}
      isOpen={isOpen}
      lacksTrash
      isPart={doomed.rows.length < chosen.length}
      close={() => dispatch(messagesActions.setShowDeletionConsentDialog(false))}
      confirm={() => void dispatch(deleteChosen(doomed.taken.current!))}
    />
  );
}
