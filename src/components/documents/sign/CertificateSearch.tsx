import Autocomplete from '@mui/material/Autocomplete';
import ListItem from '@mui/material/ListItem';
import TextField from '@mui/material/TextField';
import { IdCard } from 'lucide-react';
import { useState } from 'react';
import { textFinder } from '../../../shared/foldText';
import type { PkiItem } from '../../../types/pkiItem';
import { personOf } from '../../../shared/certificateNames';
import { CertificateLines } from '../../certificateViews/CertificateLines';
import { isBackFromPanel } from '../../common/isBackFromPanel';

const MOST_OFFERED = 4;
/** Stands for the last entry of the list, which opens the panel with all certificates. */
const ALL = 'Показать все сертификаты';

interface CertificateSearchProps {
  readonly certificates: readonly PkiItem[];
  readonly choose: (certificate: PkiItem) => void;
  readonly showAll: () => void;
}

/** Finds a certificate by a part of its owner's name. */
export function CertificateSearch({ certificates, choose, showAll }: CertificateSearchProps) {
  const [text, setText] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  const holds = textFinder(text);
  const found = certificates
    .filter((one) => holds(one.subjectFriendlyName, personOf(one)))
    .slice(0, MOST_OFFERED);
  return (
    <Autocomplete<PkiItem | typeof ALL, false, true, true>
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
      getOptionLabel={(option) => (typeof option === 'string' ? option : (option.subjectFriendlyName ?? ''))}
      getOptionKey={(option) => (typeof option === 'string' ? option : option.id!)}
      onChange={(_, option) => {
        // A name that was typed in full is taken for the choice's own text, and stays.
        setText('');
        if (option === ALL) showAll();
        else if (typeof option !== 'string') choose(option);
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
          ) : (
            <CertificateLines certificate={option} />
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
