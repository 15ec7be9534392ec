import { styled } from '@mui/material/styles';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import type { RecipientField as Field } from '../../store/mail/drafts/draftReducers';
import { addRecipients, removeGroup } from '../../store/mail/drafts/recipients';
import { messagesActions } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { afterPointerUp } from '../common/keyboard/afterPointerUp';
import { AddressField } from './AddressField';
import { ComposerLine } from './ComposerLine';
import { useFittingChips } from './useFittingChips';

/** High enough for three lines of recipients. The others can be scrolled to. */
const Recipients = styled('div')({ flex: 1, minWidth: 0, maxHeight: 116, overflowY: 'auto' });

interface RecipientFieldProps {
  /** Key of the letter's tab. */
  readonly index: string;
  readonly type: Field;
  readonly label: string;
  readonly autoFocus?: boolean;
  /** The latest correspondents of the account: "Анна" <anna@office.ru>. */
  readonly recent: readonly string[];
  readonly showAll: () => void;
  /** Buttons at the end of the line. */
  readonly children?: ReactNode;
}

const NOBODY: readonly string[] = [];

/** Line for the recipients in `To`, `Cc` or `Bcc`. A contact group is shown as one recipient until the user clicks it. */
export function RecipientField({ index, type, label, children, ...field }: RecipientFieldProps) {
  const dispatch = useAppDispatch();
  const message = useAppSelector(({ messages }) => messages.messageDrafts[index]?.message);
  const own = useAppSelector(
    (state) => selectAccount(state, message?.profileId ?? 0)?.mailAccountConnectionParams,
  );
  const line = useRef<HTMLDivElement>(null);
  const [isUnfolded, setIsUnfolded] = useState(false);
  const all = message?.[type] ?? NOBODY;
  const [groupName] = type === 'To' ? (message?.groupName ?? []) : [];
  const members = new Set(groupName && message?.groupEmails);
  const isGroup = groupName !== undefined && !isUnfolded && all.some((entry) => members.has(entry));
  const shown = isGroup ? all.filter((entry) => !members.has(entry)) : all;
  const limit = useFittingChips(line, isGroup ? [groupName, ...shown] : shown);
  // Keeps the input in view when many recipients are added.
  useEffect(() => {
    if (line.current?.contains(document.activeElement)) line.current.scrollTo(0, line.current.scrollHeight);
  }, [all.length]);
  const { changeMessageEmails } = messagesActions;
  return (
    <ComposerLine label={label} end={children}>
      <Recipients
        ref={line}
        onBlur={({ currentTarget }) =>
          afterPointerUp(() => {
            if (!currentTarget.contains(document.activeElement)) setIsUnfolded(false);
          })
        }
      >
        <AddressField
          {...field}
          {...{ label, limit }}
          entries={shown}
          ownEmail={own?.mail}
          group={isGroup ? { name: groupName, unfold: () => setIsUnfolded(true) } : undefined}
          add={(text) => dispatch(addRecipients(index, type, text))}
          remove={(email) =>
            dispatch(
              isGroup && email === groupName
                ? removeGroup(index)
                : changeMessageEmails({ index, type, action: 'remove', email }),
            )
          }
          change={(entry, email) =>
            dispatch(changeMessageEmails({ index, type, action: 'change', entry, email }))
          }
        />
      </Recipients>
    </ComposerLine>
  );
}
