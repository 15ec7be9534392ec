import Autocomplete from '@mui/material/Autocomplete';
import InputBase from '@mui/material/InputBase';
import ListItemText from '@mui/material/ListItemText';
import type { SxProps, Theme } from '@mui/material/styles';
import { BookUser, Mail } from 'lucide-react';
import { useState } from 'react';
import { personIn, personWithAddress } from '../../shared/mail/addresses';
import { foldText } from '../../shared/text/foldText';
import type { ContactEntry } from '../../store/contacts/contactsState';
import {
  selectEverybodyByAddress,
  selectRecipientKeys,
  selectSearchedTexts,
  wholeNameOf,
} from '../../store/mail/drafts/peopleByAddress';
import { useAppSelector } from '../../store/state';
import { isBackFromPanel } from '../common/keyboard/isBackFromPanel';
import { whenReleased } from '../common/keyboard/whenReleased';
import { LazyRender } from '../common/panels/LazyRender';
import { PersonAvatar } from '../mail/list/PersonAvatar';
import { GroupRecipientChip, RecipientChip } from './RecipientChip';

interface Suggestion {
  readonly kind: 'person' | 'self' | 'all';
  readonly name: string;
  readonly email: string;
}

const MOST_PEOPLE = 4;
const ALL: Suggestion = { kind: 'all', name: 'Показать все контакты', email: '' };

const nameOnCard = (contact: ContactEntry): string => wholeNameOf(contact) || contact.fullName;

/** Its name tells who is meant of several with the same address. */
const entryOf = ({ kind, name, email }: Suggestion): string =>
  kind === 'person' ? personWithAddress(name, email) : email;

/** So many people are drawn at once, at the end of the field, where it is typed. */
const FEW = 100;
/** About the size of a person in the field. */
const CHIP = { width: 160, height: 32 };

/** The separator after an address ends it. */
const IS_ENDED = /@[^\s,;]*[^\s,;][\s,;]$/;
const HOLDS_MANY = /[,;\n\r\t]/;

/** As wide as the avatars around it. */
const ICON = { size: 20, style: { flexShrink: 0, margin: '0 6px' } };

const SUGGESTIONS: SxProps<Theme> = ({ look, typography }) => ({
  // The library gives it the width of the whole line: what stands at its end would be covered.
  width: '420px !important',
  // All of them where there is room; in a low or magnified window they scroll above the buttons of the letter.
  '& .MuiAutocomplete-listbox': { maxHeight: 'max(112px, calc(100vh - 192px))' },
  '& .MuiListItemText-primary': typography.body2,
  '& .MuiListItemText-secondary': typography.caption,
  '& [data-kind=self]:not(:last-child)': { borderBottom: `1px solid ${look.line.soft}` },
  '& [data-kind=person] + [data-kind=all]': { borderTop: `1px solid ${look.line.soft}` },
});

interface AddressFieldProps {
  readonly label: string;
  readonly autoFocus?: boolean;
  /** Addresses alone or as letters name people: "Анна" <anna@office.ru>. */
  readonly entries: readonly string[];
  /** Correspondents of the last days, as letters name them. */
  readonly recent: readonly string[];
  /** The account that writes: the letter can be for itself. */
  readonly ownEmail?: string;
  /** Stands before the entries, for others that are not shown. */
  readonly group?: { readonly name: string; readonly unfold: () => void };
  /** So many are shown while nobody works in the field; all when left out. */
  readonly limit?: number;
  /** Several can stand in one text. */
  readonly add: (text: string) => void;
  /** An entry, or the name of the group. */
  readonly remove: (entry: string) => void;
  readonly change: (entry: string, email: string) => void;
  readonly showAll: () => void;
}

/** People's addresses: typed, pasted, or chosen from those who are known. */
export function AddressField({
  label,
  autoFocus,
  entries,
  recent,
  ownEmail,
  group,
  limit,
  add: addText,
  remove,
  change,
  showAll,
}: AddressFieldProps) {
  const everybody = useAppSelector(selectEverybodyByAddress);
  const searchedTexts = useAppSelector(selectSearchedTexts);
  const keyOf = useAppSelector(selectRecipientKeys);
  const [text, setText] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  const [isInUse, setIsInUse] = useState(false);
  const each = [...new Set(entries)];

  const add = (typed: string): void => {
    if (typed.trim()) addText(typed);
    setText('');
  };

  function suggestions(): readonly Suggestion[] {
    // Directories write names as they like, with the surname first or last.
    const words = foldText(text).split(' ');
    const chosen = new Set(entries.map(keyOf));
    const offered = new Set<string>();
    const found: Suggestion[] = [];
    const offer = (kind: Suggestion['kind'], name: string, email: string, searched?: string): void => {
      const known = searched ?? foldText(`${name} ${email}`);
      if (!words.every((word) => known.includes(word))) return;
      // Each of several who share the address, but for those who stand there already.
      const key = keyOf(entryOf({ kind, name, email }));
      if (offered.has(key) || chosen.has(key)) return;
      offered.add(key);
      found.push({ kind, name, email });
    };
    if (ownEmail) offer('self', 'Письмо себе', ownEmail, foldText(ownEmail));
    const most = found.length + MOST_PEOPLE;
    const people = text.trim() ? [] : recent.map(personIn);
    for (const { name, email } of people) {
      if (found.length >= most) break;
      // Whoever was written to by his address alone has his name on his card.
      const [card] = name === email ? (everybody.get(email.toLowerCase()) ?? []) : [];
      offer('person', card ? nameOnCard(card) : name, email);
    }
    for (const [email, holders] of everybody) {
      if (found.length >= most) break;
      const texts = searchedTexts(email);
      holders.forEach((contact, place) => offer('person', nameOnCard(contact), email, texts[place]));
    }
    return [...found, ALL];
  }

  /** A name alone reaches nobody: whoever ends it means the only person it leaves in the list. */
  function meantBy(typed: string): string {
    const [person, other] = isOpen && !typed.includes('@') ? suggestions() : [];
    return person?.kind === 'person' && other === ALL ? entryOf(person) : typed;
  }

  return (
    <Autocomplete<Suggestion | string, true, true, true>
      multiple
      freeSolo
      disableClearable
      openOnFocus
      fullWidth
      limitTags={isInUse ? undefined : limit}
      getLimitTagsText={(more) => `Еще ${more}`}
      options={isOpen ? suggestions() : []}
      open={isOpen}
      onOpen={(event) => {
        const { target } = event;
        if (isBackFromPanel(event)) return;
        // The list would cover the next line once an address has ended: it waits for the next letter.
        if (!(target instanceof HTMLInputElement && IS_ENDED.test(target.value))) setIsOpen(true);
      }}
      onClose={() => setIsOpen(false)}
      filterOptions={(all) => all}
      slotProps={{ popper: { sx: SUGGESTIONS, placement: 'bottom-start' } }}
      getOptionLabel={(option) => (typeof option === 'string' ? option : option.email)}
      getOptionKey={(option) => (typeof option === 'string' ? option : `${option.name} ${option.email}`)}
      value={group ? [group.name, ...each] : each}
      inputValue={text}
      onInputChange={(_event, typed, reason) => {
        if (reason !== 'input') return;
        if (IS_ENDED.test(typed)) {
          add(typed);
          setIsOpen(false);
        } else setText(typed);
      }}
      onChange={(_event, next, reason, details) => {
        const option = details?.option;
        if (reason === 'removeOption') remove(String(option));
        else if (typeof option === 'object' && option.kind === 'all') {
          setText('');
          showAll();
        } else if (option) add(typeof option === 'string' ? meantBy(option) : entryOf(option));
        else if (next.length === 0) setText('');
      }}
      onFocus={() => setIsInUse(true)}
      onBlur={({ currentTarget }) => {
        add(text);
        whenReleased(() => setIsInUse(currentTarget.contains(document.activeElement)));
      }}
      onPaste={(event) => {
        const pasted = event.clipboardData.getData('text');
        // A field of one line would join the lines of a list.
        if (!(event.target instanceof HTMLInputElement) || !HOLDS_MANY.test(pasted.trim())) return;
        event.preventDefault();
        add(`${text}${pasted}`);
      }}
      renderOption={({ key, ...props }, option) => {
        const { kind, name, email } = option as Suggestion;
        return (
          <li key={key} {...props} data-kind={kind}>
            {kind === 'person' && (
              <PersonAvatar name={name} email={email} entry={entryOf(option as Suggestion)} />
            )}
            {kind === 'self' && <Mail {...ICON} />}
            {kind === 'all' && <BookUser {...ICON} />}
            <ListItemText
              primary={name}
              secondary={email !== name && email}
              slotProps={{ primary: { noWrap: true }, secondary: { noWrap: true } }}
              sx={{ my: 0, ml: 1.5 }}
            />
          </li>
        );
      }}
      renderValue={(chosen, getItemProps) =>
        chosen.map((entry, place) => {
          // The field's own keys and actions go by place, and places change while an address is being corrected.
          const { key: _key, onDelete: _remove, ...chip } = getItemProps({ index: place });
          const own = String(entry);
          return group && place === 0 ? (
            <GroupRecipientChip key="group" {...chip} {...group} remove={() => remove(own)} />
          ) : (
            <LazyRender
              key={`of ${own}`}
              {...CHIP}
              isNear={chosen.length < FEW || place < (limit ?? 0) || place > chosen.length - FEW}
            >
              <RecipientChip
                {...chip}
                entry={own}
                remove={() => remove(own)}
                change={(email) => change(own, email)}
              />
            </LazyRender>
          );
        })
      }
      renderInput={({ slotProps, ...params }) => (
        <InputBase
          {...params}
          {...slotProps.input}
          autoFocus={autoFocus}
          slotProps={{ input: { ...slotProps.htmlInput, 'aria-label': label } }}
          sx={{
            flexWrap: 'wrap',
            gap: 1,
            '& input': { flex: 1, minWidth: 120 },
            // The library lets a chip fill the line, and gives it other gaps once a key has chosen one.
            '&& .MuiAutocomplete-tag': { m: 0, maxWidth: 440 },
          }}
        />
      )}
    />
  );
}
