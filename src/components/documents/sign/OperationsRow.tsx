/*
 * Renders the switches for the operations of the current tab and a button that folds the settings
 * out or in. A click on a switch dispatches the `toggle` thunk, which flips the stored flag and
 * may then refill the recipients. Whether the settings are open is up to the parent, which gets
 * the clicks through `toggleSettings`.
 */
import ButtonBase from '@mui/material/ButtonBase';
import FormControlLabel from '@mui/material/FormControlLabel';
import Switch from '@mui/material/Switch';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { selectCommandOfTab } from '../../../store/webApi/commandTabs';
import { useTabRoute } from '../../shell/tabPlace';
import { FormRow } from './FormRow';

/**
 * Pairs of the key in the store and the label on screen, in display order. `as const` keeps the
 * keys as literal types, from which `toggle` derives the operations it accepts.
 */
const OPERATIONS = [
  ['sign', 'Подписать'],
  ['archiving', 'Архивировать'],
  ['encrypt', 'Зашифровать'],
] as const;

const toggle =
  (index: string, operation: (typeof OPERATIONS)[number][0]): AppThunk =>
  (dispatch, getState) => {
    // Read before the dispatch, because the condition below needs the earlier value. A missing
    // entry counts as off, so the first click switches the operation on.
    const isOn = getState().documents.processOperations[index]?.[operation] ?? false;
    dispatch(documentsActions.setProcessOperations({ index, data: { [operation]: !isOn } }));
    // Takes the state anew, since the object read earlier does not reflect the action just
    // dispatched.
    const { documents, settings } = getState();
    // The defaults let the sum below work for a tab without lists. Certificates and contacts count
    // together: no certificates and one contact give 1, and nothing is restored.
    const { signProfile = '', encryptCertificates = [], contacts = [] } = documents.processProps[index] ?? {};
    // If the user switches encryption off without any recipients left, restores those of the profile for the next time.
    if (operation === 'encrypt' && isOn && encryptCertificates.length + contacts.length === 0) {
      // Undefined if the profile is not found; the action is dispatched even so.
      const certs = settings.settingsProfile[signProfile]?.selectedCertificatesOfEncryption;
      dispatch(documentsActions.changeEncryptCertificates({ index, certs }));
    }
  };

interface OperationsRowProps {
  readonly areSettingsOpen: boolean;
  readonly toggleSettings: () => void;
}

/** Form row with switches for signing, archiving and encryption. */
export function OperationsRow({ areSettingsOpen, toggleSettings }: OperationsRowProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const operations = useAppSelector(({ documents }) => documents.processOperations[route]);
  // Any command attached to the tab locks all the switches, but not the button for the settings.
  const isOrdered = useAppSelector((state) => selectCommandOfTab(state, route) !== undefined);
  const Chevron = areSettingsOpen ? ChevronUp : ChevronDown;
  return (
    <FormRow
      label="Операции"
      end={
        <ButtonBase
          aria-expanded={areSettingsOpen}
          // Disabled if neither signing nor encryption is on: archiving has no settings.
          disabled={!operations?.sign && !operations?.encrypt}
          sx={{
            gap: 1,
            height: 32,
            borderRadius: 1,
            typography: 'body2',
            color: 'text.secondary',
            '&:hover': { color: 'text.primary' },
            '&.Mui-disabled': { opacity: 0.5 },
          }}
          onClick={toggleSettings}
        >
          Настройки операций
          <Chevron size={18} aria-hidden />
        </ButtonBase>
      }
    >
      {OPERATIONS.map(([operation, label]) => (
        <FormControlLabel
          key={operation}
          label={label}
          // The user cannot change the operations that a web service has asked for, only refuse them.
          disabled={isOrdered}
          control={<Switch checked={Boolean(operations?.[operation])} sx={{ mr: 1 }} />}
          onChange={() => dispatch(toggle(route, operation))}
          sx={{ m: 0, mr: 3, color: operations?.[operation] ? undefined : 'text.secondary' }}
        />
      ))}
    </FormRow>
  );
}
