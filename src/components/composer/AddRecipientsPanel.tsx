import { getEmail } from '../../shared/addresses';
import type { RecipientField } from '../../store/mail/drafts/draftReducers';
import { addRecipients } from '../../store/mail/drafts/recipients';
import { messagesActions } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { ChooseRecipientsPanel } from './ChooseRecipientsPanel';

interface AddRecipientsPanelProps {
  readonly index: string;
  readonly type: RecipientField;
  readonly isOpen: boolean;
  readonly close: () => void;
}

/** Each tick changes the letter at once. */
export function AddRecipientsPanel({ index, type, isOpen, close }: AddRecipientsPanelProps) {
  const dispatch = useAppDispatch();
  const entries = useAppSelector(({ messages }) => messages.messageDrafts[index]?.message[type]) ?? [];
  return (
    <ChooseRecipientsPanel
      isOpen={isOpen}
      close={close}
      chosen={entries.map(getEmail)}
      add={(emails) => dispatch(addRecipients(index, type, emails))}
      remove={(emails) => {
        const gone = new Set(emails.map((email) => email.toLowerCase()));
        const left = entries.filter((entry) => gone.has(getEmail(entry).toLowerCase()));
        dispatch(messagesActions.removeMessageEmails({ index, type, emails: left }));
      }}
    />
  );
}
