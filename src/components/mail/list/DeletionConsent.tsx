import { deleteChosen, selectTargets } from '../../../store/mail/letters/chosenLetters';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { DeleteLettersDialog } from '../DeleteLettersDialog';

/** Letters of an account without a trash can only be deleted for ever. */
export function DeletionConsent() {
  const dispatch = useAppDispatch();
  const targets = useAppSelector(selectTargets);
  return (
    <DeleteLettersDialog
      count={targets.length}
      isOpen={useAppSelector(({ messages }) => messages.showDeletionConsentDialog)}
      lacksTrash
      close={() => dispatch(messagesActions.setShowDeletionConsentDialog(false))}
      confirm={() => void dispatch(deleteChosen())}
    />
  );
}
