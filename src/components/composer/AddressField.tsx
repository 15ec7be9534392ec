import Autocomplete from '@mui/material/Autocomplete';
import Chip from '@mui/material/Chip';
import InputBase from '@mui/material/InputBase';
import ListItemText from '@mui/material/ListItemText';
import { BookUser, Mail, X } from 'lucide-react';
import { useState } from 'react';
import { checkEmail, getEmail } from '../../shared/addresses';
import { selectContactsByAddress } from '../../store/mail/drafts/recipients';
import { useAppSelector } from '../../store/state';
import { ListAvatar } from '../common/ListAvatar';
import { AddressPopover } from '../mail/reading/AddressPopover';

interface Suggestion {
  readonly kind: 'person' | 'self' | 'all';
  readonly name: string;
  readonly email: string;
}

const MOST_PEOPLE = 4;
const ALL: Suggestion = { kind: 'all', name: 'Показать все контакты', email: '' };

const nameIn = (entry: string): string => /^"?([^"<]*)"?\s*</.exec(entry)?.[1]?.trim() || getEmail(entry);

interface AddressFieldProps {
  readonly label: string;
  readonly autoFocus?: boolean;
  /** Addresses alone or as letters name people: "Анна" <anna@office.ru>. */
  readonly entries: readonly string[];
  /** Correspondents of the last days, as letters name them. */
  readonly recent: readonly string[];
  /** The account that writes: the letter can be for itself. */
  readonly ownEmail?: string;
  /** So many are shown while nobody types; all when left out. */
  readonly limit?: number;
  /** Several can stand in one text. */
  readonly add: (text: string) => void;
  readonly remove: (entry: string) => void;
  readonly change: (email: string, place: number) => void;
  readonly showAll: () => void;
}

/** People's addresses: typed, pasted, or chosen from those who are known. */
export function AddressField({
  label,
  autoFocus,
  entries,
  recent,
  ownEmail,
  limit,
  add: addText,
  remove,
  change,
  showAll,
}: AddressFieldProps) {
  const contacts = useAppSelector(selectContactsByAddress);
  const [text, setText] = useState('');

  const add = (typed: string): void => {
    if (typed.trim()) addText(typed);
    setText('');
  };

  function suggestions(): readonly Suggestion[] {
    const wanted = text.trim().toLowerCase();
    const taken = new Set(entries.map((entry) => getEmail(entry).toLowerCase()));
    const isOffered = ({ name, email }: Suggestion): boolean =>
      !taken.has(email.toLowerCase()) && `${name} ${email}`.toLowerCase().includes(wanted);
    const found: Suggestion[] = [];
    const take = (one: Suggestion): boolean => {
      if (isOffered(one) && !found.some(({ email }) => email === one.email)) found.push(one);
      return found.length === MOST_PEOPLE;
    };
    if (!wanted)
      recent.some((entry) => take({ kind: 'person', name: nameIn(entry), email: getEmail(entry) }));
    for (const { fullName, email } of found.length < MOST_PEOPLE ? contacts.values() : [])
      if (take({ kind: 'person', name: fullName, email: email! })) break;
    const self: Suggestion = { kind: 'self', name: 'Письмо себе', email: ownEmail ?? '' };
    return [
      ...(ownEmail && isOffered(self) ? [self] : []),
      ...found.filter(({ email }) => email !== ownEmail),
      ALL,
    ];
  }

  return (
    <Autocomplete<Suggestion | string, true, true, true>
      multiple
      freeSolo
      disableClearable
      openOnFocus
      fullWidth
      limitTags={limit}
      getLimitTagsText={(more) => `Еще ${more}`}
      options={suggestions()}
      filterOptions={(all) => all}
      getOptionLabel={(option) => (typeof option === 'string' ? option : option.email)}
      value={[...entries]}
      inputValue={text}
      onInputChange={(_event, typed, reason) => {
        if (reason !== 'input') return;
        // A separator ends an address; pasted text can hold many.
        if (/[,;\n]|\S\s$/.test(typed) && typed.includes('@')) add(typed);
        else setText(typed);
      }}
      onChange={(_event, next, reason, details) => {
        const option = details?.option;
        if (reason === 'removeOption') remove(String(option));
        else if (typeof option === 'object' && option.kind === 'all') {
          setText('');
          showAll();
        } else if (option) add(typeof option === 'string' ? option : option.email);
        else if (next.length === 0) setText('');
      }}
      onBlur={() => add(text)}
      renderOption={({ key, ...props }, option) => {
        const { kind, name, email } = option as Suggestion;
        return (
          <li key={key} {...props}>
            {kind === 'person' && <ListAvatar contact={{ name, email }} />}
            {kind === 'self' && <Mail size={20} />}
            {kind === 'all' && <BookUser size={20} />}
            <ListItemText primary={name} secondary={email} sx={{ my: 0, ml: 1.5 }} />
          </li>
        );
      }}
      renderValue={(chosen, getItemProps) =>
        chosen.map((entry, place) => {
          const { key, onDelete } = getItemProps({ index: place });
          return (
            <RecipientChip
              key={key}
              entry={String(entry)}
              remove={onDelete as () => void}
              change={(email) => change(email, place)}
            />
          );
        })
      }
      renderInput={({ slotProps, ...params }) => (
        <InputBase
          {...params}
          {...slotProps.input}
          autoFocus={autoFocus}
          slotProps={{ input: { ...slotProps.htmlInput, 'aria-label': label } }}
          sx={{ flexWrap: 'wrap', gap: 1, '& input': { flex: 1, minWidth: 120 } }}
        />
      )}
    />
  );
}

interface RecipientChipProps {
  readonly entry: string;
  readonly remove: () => void;
  readonly change: (email: string) => void;
}

/** A click tells who it is; a double click lets the address be put right. One that cannot be is red. */
function RecipientChip({ entry, remove, change }: RecipientChipProps) {
  const email = getEmail(entry);
  const known = useAppSelector((state) => selectContactsByAddress(state).get(email.toLowerCase()));
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [typed, setTyped] = useState<string>();
  const name = known?.fullName ?? nameIn(entry);
  if (typed !== undefined)
    return (
      <InputBase
        autoFocus
        value={typed}
        slotProps={{ input: { 'aria-label': 'Адрес' } }}
        sx={{ width: `${Math.max(typed.length, 12)}ch` }}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={() => {
          setTyped(undefined);
          if (typed.trim() && typed !== email) change(typed.trim());
        }}
        onKeyDown={(event) => {
          event.stopPropagation();
          if (event.key === 'Enter') event.currentTarget.blur();
        }}
      />
    );
  return (
    <>
      <Chip
        variant="outlined"
        color={checkEmail(email) ? 'default' : 'error'}
        avatar={<ListAvatar contact={{ name, email }} size={24} />}
        label={name}
        deleteIcon={<X size={16} aria-label="Удалить из списка" />}
        onDelete={remove}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        onDoubleClick={() => {
          setAnchor(null);
          setTyped(email);
        }}
      />
      <AddressPopover anchor={anchor} close={() => setAnchor(null)} name={name} email={email} />
    </>
  );
}
