import Chip from '@mui/material/Chip';
import InputBase from '@mui/material/InputBase';
import { Users, X } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { hasValidAddress, parseRecipient } from '../../shared/mail/addresses';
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

/** A recipient. Resting the pointer on it shows the address card; a click edits the address. Invalid addresses are red. */
export function RecipientChip({ entry, remove, change, ...chip }: RecipientChipProps) {
  const { name, email } = parseRecipient(entry);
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
        // No tooltip, because the address card shows the full name.
        data-tip=""
        variant="outlined"
        color={hasValidAddress(entry) ? 'default' : 'error'}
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
  /** Called once, although removing the focused input also causes a blur event. */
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
    // Enter would also submit the form around the field.
    event.preventDefault();
    // Focus the field for recipients, so that the next one can be typed without the mouse.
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

/** A contact group as one recipient. A click shows its members. */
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
