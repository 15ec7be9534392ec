/*
 * Edits a length as text that the parent owns: typing, leaving the field and the step buttons
 * propose a new text through `onChange`, and nothing is stored here. Text instead of a number lets
 * unfinished input such as "12." or an empty field survive between key presses, while `errorOf`
 * judges it on render. A held button steps on from the newest text, so the parent must pass
 * changes back in for the value to keep moving.
 */
import FormControl from '@mui/material/FormControl';
import FormHelperText from '@mui/material/FormHelperText';
import OutlinedInput from '@mui/material/OutlinedInput';
import { CircleMinus, CirclePlus } from 'lucide-react';
import { type PointerEvent, type ReactNode, useEffect, useId, useRef } from 'react';
import { replaceComma, roundToFixed } from '../../../shared/text/format';
import { checkSizeValidity } from '../../../shared/validity';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { FieldError } from '../../common/fields/FieldError';
import { Caption } from '../../common/fields/Caption';

/** Digits with at most one decimal separator, or an empty text. */
const NUMERIC_VALUE_PATTERN = /(^\d+[.,]?\d*$)|(^$)/;
/**
 * The first step comes at once and the timer adds the rest, so a button held for one second makes
 * three steps: at 0, 400 and 800 ms.
 */
const REPEAT_MS = 400;

interface MillimetreFieldProps {
  readonly label: string;
  /** Shown before the field instead of the label. */
  readonly icon?: ReactNode;
  readonly text: string;
  readonly max: number;
  readonly disabled?: boolean;
  readonly onChange: (text: string) => void;
}

/**
 * Empty text parses to NaN, and it is `checkSizeValidity` that turns the number into one of the
 * three cases. A new case there needs a message here.
 */
function errorOf(text: string, max: number): string | undefined {
  switch (checkSizeValidity(parseFloat(text), max)) {
    case 'notNumber':
      return 'Неверное значение';
    case 'notInRange':
      return `Значение должно быть в диапазоне от 1 до ${max} мм.`;
    case 'valid':
      return undefined;
  }
}

/** Field for a length in millimetres, with buttons that change it by 1. Values out of range are kept and marked as errors. */
export function MillimetreField({ label, icon, text, max, disabled, onChange }: MillimetreFieldProps) {
  const id = useId();
  // A disabled field shows no error, since the user could not correct it.
  const error = disabled ? undefined : errorOf(text, max);
  // Builds a handler bound to the text of this render. "10.5" plus 1 becomes "11.50"; an empty
  // field gives NaN and stays empty. The result is not limited to the range.
  const step = (by: number) => (): void => {
    const value = parseFloat(text) + by;
    if (!Number.isNaN(value)) onChange(value.toFixed(2));
  };
  return (
    <FormControl error={error !== undefined} disabled={disabled} sx={{ width: '100%' }}>
      {!icon && <Caption htmlFor={id}>{label}</Caption>}
      <div style={{ display: 'flex', alignItems: 'center', gap: 2 }}>
        {icon}
        <OutlinedInput
          id={id}
          value={text}
          sx={{ flex: 1, mr: 0.5, '& input': { pr: 0 } }}
          endAdornment={<span style={{ margin: '0 6px 0 2px', whiteSpace: 'nowrap' }}>мм</span>}
          slotProps={{
            input: { inputMode: 'decimal', 'aria-label': label, 'aria-describedby': `${id}error` },
          }}
          onChange={({ target }) => {
            // Text that fails the pattern is dropped, and as the input is controlled it keeps
            // showing the old text. "12," passes, while "-1" and "1.2.3" do not.
            if (NUMERIC_VALUE_PATTERN.test(target.value)) onChange(replaceComma(target.value));
          }}
          onBlur={() => {
            const value = parseFloat(text);
            if (!Number.isNaN(value)) onChange(String(roundToFixed(value, 2)));
          }}
        />
        <StepButton
          title="Уменьшить"
          name={`${label}: уменьшить`}
          icon={<CircleMinus />}
          disabled={disabled}
          step={step(-1)}
        />
        <StepButton
          title="Увеличить"
          name={`${label}: увеличить`}
          icon={<CirclePlus />}
          disabled={disabled}
          step={step(1)}
        />
      </div>
      <FormHelperText id={`${id}error`} role="alert">
        {error && <FieldError text={error} />}
      </FormHelperText>
    </FormControl>
  );
}

interface StepButtonProps {
  readonly title: string;
  readonly name: string;
  readonly icon: ReactNode;
  readonly disabled?: boolean;
  readonly step: () => void;
}

/** Button that repeats its step while it is held down. */
function StepButton({ title, name, icon, disabled, step }: StepButtonProps) {
  const timer = useRef<ReturnType<typeof setInterval>>(undefined);
  // The interval callback is created once for each press. If it called that `step` directly, it
  // would add to the old text every time: 10, 11, 11. Through the ref, refreshed after each
  // render, it gives 10, 11, 12.
  const latest = useRef(step);
  useEffect(() => {
    latest.current = step;
  });
  const stop = (): void => clearInterval(timer.current);
  useEffect(() => () => clearInterval(timer.current), []);
  const begin = ({ button }: PointerEvent): void => {
    if (disabled || button > 0) return;
    step();
    // Clears a timer left from an earlier press before its handle is overwritten; otherwise
    // nothing could stop it any more.
    stop();
    timer.current = setInterval(() => latest.current(), REPEAT_MS);
  };
  return (
    <span onPointerDown={begin} onPointerUp={stop} onPointerLeave={stop} onPointerCancel={stop}>
      {/* Only for clicks with the keyboard, which have `detail` 0. `onPointerDown` handles the mouse. */}
      <AppIconButton
        {...{ title, name, icon, disabled }}
        clickAction={({ detail }) => detail === 0 && step()}
      />
    </span>
  );
}
