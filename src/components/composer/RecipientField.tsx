import type { ReactNode } from 'react';
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import type { RecipientField as Field } from '../../store/mail/drafts/draftReducers';
import { addRecipients } from '../../store/mail/drafts/recipients';
import { messagesActions } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { AddressField } from './AddressField';
import { ComposerLine } from './ComposerLine';

interface RecipientFieldProps {
  /** Of the letter's tab. */
  readonly index: string;
  readonly type: Field;
  readonly label: string;
  readonly autoFocus?: boolean;
  /** Correspondents of the last days, as letters name them. */
  readonly recent: readonly string[];
  readonly showAll: () => void;
  /** At the end of the line. */
  readonly children?: ReactNode;
}

/** Whom a letter is for. */
export function RecipientField({ index, type, label, children, ...field }: RecipientFieldProps) {
  const dispatch = useAppDispatch();
  const message = useAppSelector(({ messages }) => messages.messageDrafts[index]?.message);
  const own = useAppSelector(
    (state) => selectAccount(state, message?.profileId ?? 0)?.mailAccountConnectionParams,
  );
  const { changeMessageEmails } = messagesActions;
  return (
    <ComposerLine label={label} end={children}>
      <AddressField
        {...field}
        label={label}
        entries={message?.[type] ?? []}
        ownEmail={own?.mail}
        add={(text) => dispatch(addRecipients(index, type, text))}
        remove={(email) => dispatch(changeMessageEmails({ index, type, action: 'remove', email }))}
        change={(email, emailIndex) =>
          dispatch(changeMessageEmails({ index, type, action: 'change', email, emailIndex }))
        }
      />
    </ComposerLine>
  );
}
