/*
 * Shows a text that the parent holds and sends each change back to it. The clear button uses the
 * same `onChange` with an empty string, so the parent needs no separate handler, and it is there
 * only while the field contains text.
 */
import InputAdornment from '@mui/material/InputAdornment';
import TextField from '@mui/material/TextField';
import { Search, X } from 'lucide-react';
import { AppIconButton } from '../actions/AppIconButton';

interface SearchFieldProps {
  readonly value: string;
  /** Called on every keystroke. */
  readonly onChange: (value: string) => void;
  /**
   * Also the accessible name of the input, since the field has no caption.
   */
  readonly placeholder?: string;
  readonly autoFocus?: boolean;
}

/** A search field that filters the list of a panel while the user types. */
export const SearchField = ({ value, onChange, placeholder = 'Поиск', autoFocus }: SearchFieldProps) => (
  <TextField
    fullWidth
    {...{ value, placeholder, autoFocus }}
    onChange={({ target }) => onChange(target.value)}
    slotProps={{
      htmlInput: { 'aria-label': placeholder },
      input: {
        // The background changes as soon as there is text, which marks an active filter.
        sx: ({ look }) => ({
          backgroundColor: value ? look.surface.shell : undefined,
          '& input': { paddingLeft: 0 },
        }),
        startAdornment: (
          <InputAdornment position="start">
            <Search size={18} aria-hidden />
          </InputAdornment>
        ),
        endAdornment: value && (
          <AppIconButton small title="Очистить" icon={<X size={18} />} clickAction={() => onChange('')} />
        ),
      },
    }}
  />
);
