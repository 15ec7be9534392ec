/*
 * Draws the two time stamp switches from the given settings and reports which one was clicked. It
 * holds no state, so a switch moves once the caller passes changed settings.
 */
import FormControlLabel from '@mui/material/FormControlLabel';
import Switch from '@mui/material/Switch';
import type { TimestampSettings } from '../../types/processing';

/**
 * The const assertion keeps the names as literals, from which the type of toggle is derived.
 */
const LABELS = [
  ['timestampOnSign', 'Штамп времени на подпись'],
  ['timestampOnData', 'Штамп времени на данные'],
] as const;

interface TimestampSwitchesProps {
  readonly settings: TimestampSettings;
  readonly disabled?: boolean;
  /**
   * Receives the name, not the new value.
   */
  readonly toggle?: (name: (typeof LABELS)[number][0]) => void;
}

export const TimestampSwitches = ({ settings, disabled, toggle }: TimestampSwitchesProps) => (
  <div style={{ display: 'flex', flexWrap: 'wrap', gap: '0 48px' }}>
    {LABELS.map(([name, label]) => (
      <FormControlLabel
        key={name}
        label={label}
        control={<Switch checked={settings[name]} sx={{ mr: 1 }} onChange={() => toggle?.(name)} />}
        disabled={disabled}
        sx={{ py: '6px', m: 0, color: settings[name] ? undefined : 'text.secondary' }}
      />
    ))}
  </div>
);
