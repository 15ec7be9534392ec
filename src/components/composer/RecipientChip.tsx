import Chip from '@mui/material/Chip';
import InputBase from '@mui/material/InputBase';
import { Users, X } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { isRecipient, personIn } from '../../shared/mail/addresses';
import { selectAddressee, selectShownAs } from '../../store/mail/drafts/peopleByAddress';
import { useAppSelector } from '../../store/state';
import { ListAvatar } from '../common/icons/ListAvatar';
import { AddressPopover } from '../mail/reading/AddressPopover';

const REMOVE = <X size={16} aria-label="Удалить из списка" />;

interface RecipientChipProps {
  readonly entry: string;
  readonly remove: () => void;
  readonly change: (email: string) => void;
}

/** The pointer over it tells who it is; a click lets the address be put right. One that cannot be is red. */
export function RecipientChip({ entry, remove, change, ...chip }: RecipientChipProps) {
  const { name, email } = personIn(entry);
  const known = useAppSelector((state) => selectAddressee(state, entry).contact);
  const [isShown, setIsShown] = useState(false);
  const [isEdited, setIsEdited] = useState(false);
  const shown = useAppSelector((state) => selectShownAs(state, entry));
  if (isEdited)
    return (
      <AddressInput
        email={email}
        done={(typed) => {
          setIsEdited(false);
          if (!typed) remove();
          else if (typed !== email) change(typed);
        }}
      />
    );
  return (
    <AddressPopover name={name} email={email} contact={known ?? null} isShown={isShown} show={setIsShown}>
      <Chip
        {...chip}
        // The card names him in full.
        data-tip=""
        variant="outlined"
        color={isRecipient(entry) ? 'default' : 'error'}
        avatar={<ListAvatar contact={known ?? { name, email }} size={24} />}
        label={shown}
        deleteIcon={REMOVE}
        onDelete={remove}
        onClick={() => {
          setIsShown(false);
          setIsEdited(true);
        }}
      />
    </AddressPopover>
  );
}

interface AddressInputProps {
  readonly email: string;
  /** Is called once: what has the focus loses it when it goes. */
  readonly done: (typed: string) => void;
}

function AddressInput({ email, done }: AddressInputProps) {
  const [typed, setTyped] = useState(email);
  const isDone = useRef(false);

  function end(address: string): void {
    if (isDone.current) return;
    isDone.current = true;
    done(address);
  }

  function pressKey(event: KeyboardEvent<HTMLElement>): void {
    event.stopPropagation();
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // The form around it would be sent.
    event.preventDefault();
    // Whoever works by keys goes on with the next recipient.
    const field = event.currentTarget.closest('.MuiAutocomplete-root');
    end(event.key === 'Enter' ? typed.trim() : email);
    field?.querySelector<HTMLElement>('input[role=combobox]')?.focus();
  }
  return (
    <InputBase
      autoFocus
      value={typed}
      slotProps={{ input: { 'aria-label': 'Адрес' } }}
      sx={{ width: `${Math.max(typed.length + 2, 12)}ch` }}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={() => end(typed.trim())}
      onKeyDown={pressKey}
    />
  );
}

interface GroupRecipientChipProps {
  readonly name: string;
  readonly remove: () => void;
  readonly unfold: () => void;
}

/** Stands for all of a contact group to whom the letter is written; a click shows them. */
export const GroupRecipientChip = ({ name, remove, unfold, ...chip }: GroupRecipientChipProps) => (
  <Chip
    {...chip}
    variant="outlined"
    avatar={
      <span style={{ display: 'grid', placeItems: 'center' }}>
        <Users size={16} />
      </span>
    }
    label={name}
    deleteIcon={REMOVE}
    onDelete={remove}
    onClick={unfold}
  />
);
