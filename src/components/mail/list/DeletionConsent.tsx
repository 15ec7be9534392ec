import { deleteLetters } from '../../../store/mail/letters/changeLetterPlace';
import { selectTargets } from '../../../store/mail/letters/chosenLetters';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { MAIL_ROUTE } from '../../../store/mail/messagesState';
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
      confirm={() => void dispatch(deleteLetters(MAIL_ROUTE, targets))}
    />
  );
}
