import { styled } from '@mui/material/styles';
import { AppCheckbox } from '../fields/AppCheckbox';
import { AppTooltip } from '../text/AppTooltip';

export interface TickAllProps {
  /** Number of ticked rows. */
  readonly count: number;
  /** Number of rows in the list. */
  readonly of: number;
  readonly onChange: (isTicked: boolean) => void;
}

const Place = styled('div')({ position: 'relative', display: 'flex' });

/** Placed below the check box, so that a longer number does not move anything. */
const Count = styled('output')(({ theme: { palette, typography } }) => ({
  ...typography.caption,
  position: 'absolute',
  top: 'calc(50% + 7px)',
  left: '50%',
  transform: 'translateX(-50%)',
  fontSize: 10,
  lineHeight: '12px',
  whiteSpace: 'nowrap',
  pointerEvents: 'none',
  color: palette.text.secondary,
  fontVariantNumeric: 'tabular-nums',
}));

/**
 * The check box that ticks all rows of a list, or unticks them if all are ticked. If several rows are ticked, their number is
 * shown below it.
 */
export function TickAll({ count, of, onChange }: TickAllProps) {
  const areAllTicked = of > 0 && count >= of;
  const name = areAllTicked ? 'Снять выделение' : 'Выделить все';
  return (
    <Place>
      <AppTooltip title={name}>
        <AppCheckbox
          label={name}
          checked={areAllTicked}
          indeterminate={count > 0 && !areAllTicked}
          onChange={() => onChange(!areAllTicked)}
        />
      </AppTooltip>
      {count > 1 && <Count aria-label="Выбрано">{count.toLocaleString('ru')}</Count>}
    </Place>
  );
}
