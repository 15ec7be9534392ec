import Autocomplete from '@mui/material/Autocomplete';
import ListItem from '@mui/material/ListItem';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { IdCard } from 'lucide-react';
import { useState } from 'react';
import { textFinder } from '../../../shared/text/foldText';
import { groupByKey } from '../../../shared/lists';
import { isPast } from '../../../shared/text/isPast';
import { contactFinder } from '../../../store/contacts/contactLists';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import type { PkiItem } from '../../../types/pkiItem';
import { ownerDetail } from '../../../shared/certificates/certificateNames';
import { CertificateLines } from '../../certificateViews/CertificateLines';
import { EllipsisText } from '../../common/text/EllipsisText';
import { isFocusRestored } from '../../common/keyboard/isFocusRestored';
import { ListAvatar } from '../../common/icons/ListAvatar';

const MOST_OFFERED = 4;
/** Last entry of the list. It opens the panel with all certificates. */
const ALL = 'Показать все сертификаты';

type Rank = 'others' | 'own' | 'past';

type Offered = { readonly certificate: PkiItem } | { readonly contact: ContactEntry };

const NOBODY: readonly ContactEntry[] = [];

const nameOf = (offered: Offered): string =>
  'contact' in offered ? offered.contact.fullName : (offered.certificate.subjectFriendlyName ?? '');

interface CertificateSearchProps {
  readonly certificates: readonly PkiItem[];
  readonly choose: (certificate: PkiItem) => void;
  /** Contacts that can also be chosen. Those without certificates are offered only if they match the typed text. */
  readonly contacts?: readonly ContactEntry[];
  readonly chooseContact?: (contact: ContactEntry) => void;
  readonly showAll: () => void;
}

/** Search field that finds certificates by a part of the name, and contacts also by other data (`contactFinder`). */
export function CertificateSearch({
  certificates,
  choose,
  contacts = NOBODY,
  chooseContact,
  showAll,
}: CertificateSearchProps) {
  const [text, setText] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  const holds = textFinder(text);
  // Expired certificates come last, or else those of past years could fill the list.
  const ofName = certificates.filter((one) => holds(one.subjectFriendlyName, ownerDetail(one)));
  const rankOf = ({ notAfter, category }: PkiItem): Rank => {
    if (notAfter !== undefined && isPast(notAfter)) return 'past';
    return category === 'MY' ? 'own' : 'others';
  };
  const byRank = groupByKey(
    ofName.map((certificate) => ({ certificate })),
    ({ certificate }) => rankOf(certificate),
  );
  const people = contacts
    .filter(text.trim() ? contactFinder(text) : ({ certificates }) => Boolean(certificates?.length))
    .map((contact) => ({ contact }));
  // Other people come before the user's own certificates. If the user chose only their own, nobody else could open the file.
  const found: readonly Offered[] = [
    ...(byRank.get('others') ?? []),
    ...people,
    ...(byRank.get('own') ?? []),
    ...(byRank.get('past') ?? []),
  ].slice(0, MOST_OFFERED);
  return (
    <Autocomplete<Offered | typeof ALL, false, true, true>
      freeSolo
      disableClearable
      openOnFocus
      open={isOpen}
      onOpen={(event) => setIsOpen(!isFocusRestored(event))}
      onClose={() => setIsOpen(false)}
      // Keeps the field empty after each choice, ready for the next one.
      value=""
      inputValue={text}
      onInputChange={(_, value, reason) => setText(reason === 'input' ? value : '')}
      options={[...found, ALL]}
      filterOptions={(options) => options}
      getOptionLabel={(option) => (typeof option === 'string' ? option : nameOf(option))}
      getOptionKey={(option) => {
        if (typeof option === 'string') return option;
        return 'contact' in option ? option.contact.id : option.certificate.id!;
      }}
      onChange={(_, option) => {
        // `Autocomplete` keeps the typed text if it equals the name of the chosen entry, so clear it here.
        setText('');
        if (option === ALL) showAll();
        else if (typeof option === 'string') return;
        else if ('contact' in option) chooseContact?.(option.contact);
        else choose(option.certificate);
      }}
      renderOption={({ key, ...props }, option) => (
        <ListItem
          key={key}
          {...props}
          divider={option !== ALL && option === found.at(-1)}
          sx={{
            typography: 'body2',
            '& > span': { minWidth: 0 },
            '& > span > svg': { color: ({ look }) => look.icon.rest },
          }}
        >
          {typeof option === 'string' ? (
            <span style={{ display: 'flex', alignItems: 'center', gap: 16 }}>
              <IdCard size={24} aria-hidden />
              {ALL}
            </span>
          ) : 'contact' in option ? (
            <ContactLine contact={option.contact} />
          ) : (
            <CertificateLines certificate={option.certificate} />
          )}
        </ListItem>
      )}
      renderInput={(props) => (
        <TextField
          {...props}
          placeholder="Выбрать сертификаты"
          sx={{ width: 200, '& .MuiOutlinedInput-root': { height: 32, py: 0 } }}
        />
      )}
      slotProps={{ popper: { placement: 'bottom-start', style: { width: 400 } } }}
    />
  );
}

const ContactLine = ({ contact }: { readonly contact: ContactEntry }) => (
  <span style={{ display: 'flex', alignItems: 'center', gap: 16 }}>
    <ListAvatar contact={contact} size={24} />
    <span style={{ minWidth: 0 }}>
      <EllipsisText>{contact.fullName}</EllipsisText>
      <Typography variant="caption" color="textSecondary">
        <EllipsisText>{[contact.email, contact.organization].filter(Boolean).join(', ')}</EllipsisText>
      </Typography>
    </span>
  </span>
);
