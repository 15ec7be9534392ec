/*
 * Connects the panel for choosing people with one recipient field of a draft in the store. The
 * draft's entries and the chosen people are compared by the keys from `selectRecipientKeys`, not
 * by their text. Ticks are derived from the store, so a dispatched change comes back as a new
 * `chosen` set.
 */
import type { RecipientField } from '../../store/mail/drafts/draftReducers';
import { selectRecipientKeys } from '../../store/mail/drafts/peopleByAddress';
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

/** Panel for choosing recipients. Each tick adds or removes a recipient at once. */
export function AddRecipientsPanel({ index, type, isOpen, close }: AddRecipientsPanelProps) {
  const dispatch = useAppDispatch();
  const entries = useAppSelector(({ messages }) => messages.messageDrafts[index]?.message[type]) ?? [];
  const keyOf = useAppSelector(selectRecipientKeys);
  const chosen = new Set(entries.map(keyOf));
  return (
    <ChooseRecipientsPanel
      isOpen={isOpen}
      close={close}
      isChosen={(entry) => chosen.has(keyOf(entry))}
      add={(people) => dispatch(addRecipients(index, type, people))}
      remove={(people) => {
        const gone = new Set(people.map(keyOf));
        // Removes the entries as the draft holds them, since their text may differ from that of
        // the person with the same key.
        const emails = entries.filter((entry) => gone.has(keyOf(entry)));
        dispatch(messagesActions.removeMessageEmails({ index, type, emails }));
      }}
    />
  );
}
