import { styled } from '@mui/material/styles';
import { AppCheckbox } from '../fields/AppCheckbox';
import { AppTooltip } from '../text/AppTooltip';

export interface TickAllProps {
  /** Ticked rows. */
  readonly count: number;
  /** Rows that are shown. */
  readonly of: number;
  readonly onChange: (isTicked: boolean) => void;
}

const Place = styled('div')({ position: 'relative', display: 'flex' });

/** Below the box, where a longer number moves nothing. */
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

/** The box that ticks what is still missing in the whole list, or lets go of all ticks. How many there are stands below it. */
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
