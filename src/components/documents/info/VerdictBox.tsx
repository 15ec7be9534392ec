import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { EllipsisText } from '../../common/text/EllipsisText';
import { StatusIcon } from '../../common/icons/Status';

/** A frame around one verdict, or around a list of them. */
export const VerdictBox = styled('div')(({ theme: { look } }) => ({
  border: `1px solid ${look.line.strong}`,
  borderRadius: look.radius.small,
  '&& > * + *': { borderTop: `1px solid ${look.line.strong}` },
}));

const Row = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  alignItems: 'flex-start',
  gap: 14,
  width: '100%',
  padding: '12px 16px',
  textAlign: 'left',
  '& > .texts': { flex: 1, minWidth: 0 },
  '& > svg:last-child': { alignSelf: 'center', flexShrink: 0, color: look.icon.quiet },
  '& .verdict': { display: 'flex', alignItems: 'center', gap: 6, color: look.status.good.text },
  '& .verdict.bad': { color: look.status.bad.text },
  '& .verdict.warning': { color: look.status.warning.text },
  '& .verdict.working': { color: look.status.working.text },
  '& .reason': { color: palette.text.secondary },
  'button&:hover': { backgroundColor: look.row.hover },
  '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
}));

const ButtonRow = Row.withComponent(ButtonBase);

interface VerdictRowProps {
  /** By default, the icon of the verdict. */
  readonly picture?: ReactNode;
  readonly name: ReactNode;
  readonly isValid: boolean;
  /** The check is still running. */
  readonly isAwaited?: boolean;
  /** The check has found no fault, but could not be completed. */
  readonly isUnproven?: boolean;
  /** Texts for a valid and for an invalid result. */
  readonly words: readonly [valid: string, broken: string];
  readonly reason?: string;
  readonly onOpen?: () => void;
}

/** Row for a signature, certificate or time stamp: its name, the verdict and, if it is not valid, the reason. */
export function VerdictRow({
  picture,
  name,
  isValid,
  isAwaited = false,
  isUnproven = false,
  words,
  reason,
  onOpen,
}: VerdictRowProps) {
  const status = isAwaited ? 'working' : isValid ? 'good' : isUnproven ? 'warning' : 'bad';
  const content = (
    <>
      {picture ?? <StatusIcon status={status} size={24} />}
      <span className="texts">
        <EllipsisText>{name}</EllipsisText>
        <span className={`verdict ${status}`}>
          {picture && <StatusIcon status={status} size={16} />}
          {isAwaited ? 'Проверяется' : words[isValid ? 0 : 1]}
        </span>
        {!isValid && !isAwaited && reason && <span className="reason">{reason}</span>}
      </span>
    </>
  );
  if (!onOpen) return <Row>{content}</Row>;
  return (
    <ButtonRow onClick={onOpen}>
      {content}
      <ChevronRight size={18} aria-hidden />
    </ButtonRow>
  );
}
