import { styled } from '@mui/material/styles';
import { AppCheckbox } from './AppCheckbox';
import { AppTooltip } from './AppTooltip';

/** From here on the number has five signs and more. */
const LONG_COUNT = 1000;

export interface TickAllProps {
  /** Ticked rows. */
  readonly count: number;
  /** Rows that are shown. */
  readonly of: number;
  readonly onChange: (isTicked: boolean) => void;
}

const Count = styled('output')(({ theme: { palette, typography } }) => ({
  ...typography.caption,
  // A short number fits between the box and what stands beside it: nothing moves.
  margin: '0 -6px 0 -2px',
  color: palette.text.secondary,
  fontVariantNumeric: 'tabular-nums',
}));

/** The box that ticks what is still missing in the whole list, or lets go of all ticks. How many there are stands beside it. */
export function TickAll({ count, of, onChange }: TickAllProps) {
  const areAllTicked = of > 0 && count >= of;
  const name = areAllTicked ? 'Снять выделение' : 'Выделить все';
  return (
    <>
      <AppTooltip title={name}>
        <AppCheckbox
          label={name}
          checked={areAllTicked}
          indeterminate={count > 0 && !areAllTicked}
          onChange={() => onChange(!areAllTicked)}
        />
      </AppTooltip>
      {count > 1 && (
        <Count aria-label="Выбрано" style={count >= LONG_COUNT ? { marginRight: 4 } : undefined}>
          {count.toLocaleString('ru')}
        </Count>
      )}
    </>
  );
}
