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
import { isBackFromPanel } from '../../common/keyboard/isBackFromPanel';
import { ListAvatar } from '../../common/icons/ListAvatar';

const MOST_OFFERED = 4;
/** Stands for the last entry of the list, which opens the panel with all certificates. */
const ALL = 'Показать все сертификаты';

type Rank = 'others' | 'own' | 'past';

type Offered = { readonly certificate: PkiItem } | { readonly contact: ContactEntry };

const NOBODY: readonly ContactEntry[] = [];

const nameOf = (offered: Offered): string =>
  'contact' in offered ? offered.contact.fullName : (offered.certificate.subjectFriendlyName ?? '');

interface CertificateSearchProps {
  readonly certificates: readonly PkiItem[];
  readonly choose: (certificate: PkiItem) => void;
  /** Offered where they can be chosen, too; while nothing is typed only those with certificates. */
  readonly contacts?: readonly ContactEntry[];
  readonly chooseContact?: (contact: ContactEntry) => void;
  readonly showAll: () => void;
}

/** Finds a certificate, or somebody who has one, by a part of the name. */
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
  // Of people who get a new certificate each year the old ones must not take all places.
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
  // Whoever encrypts for themselves alone sends a file that the partner cannot open.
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
      onOpen={(event) => setIsOpen(!isBackFromPanel(event))}
      onClose={() => setIsOpen(false)}
      // Each choice leaves the field empty for the next one.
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
        // A name that was typed in full is taken for the choice's own text, and stays.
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
