import Autocomplete from '@mui/material/Autocomplete';
import InputBase from '@mui/material/InputBase';
import ListItemText from '@mui/material/ListItemText';
import type { SxProps, Theme } from '@mui/material/styles';
import { BookUser, Mail } from 'lucide-react';
import { useState } from 'react';
import { parseRecipient, personWithAddress } from '../../shared/mail/addresses';
import { foldText } from '../../shared/text/foldText';
import type { ContactEntry } from '../../store/contacts/contactsState';
import {
  selectEverybodyByAddress,
  selectRecipientKeys,
  selectSearchedTexts,
  wholeNameOf,
} from '../../store/mail/drafts/peopleByAddress';
import { useAppSelector } from '../../store/state';
import { isFocusRestored } from '../common/keyboard/isFocusRestored';
import { afterPointerUp } from '../common/keyboard/afterPointerUp';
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

/**
 * Returns a person in the form "Анна" <anna@office.ru>, because the name tells apart people with the same address. For the user's
 * own address, returns only the address.
 */
const entryOf = ({ kind, name, email }: Suggestion): string =>
  kind === 'person' ? personWithAddress(name, email) : email;

/** With more recipients than this, those in the middle are rendered only when the user scrolls to them. */
const FEW = 100;
/** Approximate size of a recipient in the field, in pixels. */
const CHIP = { width: 160, height: 32 };

/** Matches text that ends with a complete address, followed by a space, comma or semicolon. */
const IS_ENDED = /@[^\s,;]*[^\s,;][\s,;]$/;
const HOLDS_MANY = /[,;\n\r\t]/;

/** Takes as much space as the avatars of the other suggestions. */
const ICON = { size: 20, style: { flexShrink: 0, margin: '0 6px' } };

const SUGGESTIONS: SxProps<Theme> = ({ look, typography }) => ({
  // The library makes the list as wide as the whole line, which would cover the links at the right.
  width: '420px !important',
  // Usually high enough for all suggestions. In a low or zoomed window the list scrolls, or else it would cover the buttons below
  // the letter.
  '& .MuiAutocomplete-listbox': { maxHeight: 'max(112px, calc(100vh - 192px))' },
  '& .MuiListItemText-primary': typography.body2,
  '& .MuiListItemText-secondary': typography.caption,
  '& [data-kind=self]:not(:last-child)': { borderBottom: `1px solid ${look.line.soft}` },
  '& [data-kind=person] + [data-kind=all]': { borderTop: `1px solid ${look.line.soft}` },
});

interface AddressFieldProps {
  readonly label: string;
  readonly autoFocus?: boolean;
  /** Addresses, with or without a name: "Анна" <anna@office.ru>. */
  readonly entries: readonly string[];
  /** The latest correspondents of the account: "Анна" <anna@office.ru>. */
  readonly recent: readonly string[];
  /** Address of the sending account. It is suggested too, because users write letters to themselves. */
  readonly ownEmail?: string;
  /** Contact group, shown as one recipient before the entries. `entries` does not contain its members. */
  readonly group?: { readonly name: string; readonly unfold: () => void };
  /** Number of entries that are shown while the field has no focus; all if undefined. */
  readonly limit?: number;
  /** `text` can contain several recipients. */
  readonly add: (text: string) => void;
  /** `entry` can also be the name of the group. */
  readonly remove: (entry: string) => void;
  readonly change: (entry: string, email: string) => void;
  readonly showAll: () => void;
}

/** Field for recipients. They can be typed, pasted, or chosen from suggestions. */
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
    // Compare word by word, because directories put the surname first or last.
    const words = foldText(text).split(' ');
    const chosen = new Set(entries.map(keyOf));
    const offered = new Set<string>();
    const found: Suggestion[] = [];
    const offer = (kind: Suggestion['kind'], name: string, email: string, searched?: string): void => {
      const known = searched ?? foldText(`${name} ${email}`);
      if (!words.every((word) => known.includes(word))) return;
      // Suggest all people who share the address, except those who are already recipients.
      const key = keyOf(entryOf({ kind, name, email }));
      if (offered.has(key) || chosen.has(key)) return;
      offered.add(key);
      found.push({ kind, name, email });
    };
    if (ownEmail) offer('self', 'Письмо себе', ownEmail, foldText(ownEmail));
    const most = found.length + MOST_PEOPLE;
    const people = text.trim() ? [] : recent.map(parseRecipient);
    for (const { name, email } of people) {
      if (found.length >= most) break;
      // If the earlier letter had only an address, take the name from the contact.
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

  /** Returns the only suggested person if the user has typed a name without an address. Otherwise returns the text. */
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
        if (isFocusRestored(event)) return;
        // After a complete address, the list opens only when the user types on, because it covers the next line.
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
        afterPointerUp(() => setIsInUse(currentTarget.contains(document.activeElement)));
      }}
      onPaste={(event) => {
        const pasted = event.clipboardData.getData('text');
        // Read a pasted list here, because the browser would join its lines.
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
          // Replace the key and the delete action of the library, because they use the index, which changes while an address is
          // edited.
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
            // Overrides the library, where a recipient can fill the whole line and gets other margins when it is selected with
            // the keyboard.
            '&& .MuiAutocomplete-tag': { m: 0, maxWidth: 440 },
          }}
        />
      )}
    />
  );
}
