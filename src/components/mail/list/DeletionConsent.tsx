import { deleteChosen, selectShowsThreads, selectTargets } from '../../../store/mail/letters/chosenLetters';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { useWhenOpened } from '../../common/useWhenOpened';
import { DeleteLettersDialog } from '../DeleteLettersDialog';

/** Letters of an account without a trash can only be deleted for ever. */
export function DeletionConsent() {
  const dispatch = useAppDispatch();
  const isOpen = useAppSelector(({ messages }) => messages.showDeletionConsentDialog);
  const doomed = useWhenOpened(useAppSelector(selectTargets), isOpen);
  return (
    <DeleteLettersDialog
      count={doomed.length}
      areThreads={useAppSelector(selectShowsThreads)}
      isOpen={isOpen}
      lacksTrash
      close={() => dispatch(messagesActions.setShowDeletionConsentDialog(false))}
      confirm={() => void dispatch(deleteChosen(doomed))}
    />
  );
}
