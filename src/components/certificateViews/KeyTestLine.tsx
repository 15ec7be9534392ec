/*
 * Turns the result of a key test into one coloured line with a close button. `answer` picks a
 * status and a text, and that status then selects both the icon and the three colours. The line
 * keeps no state: it is shown and removed by its parent, through `close`.
 */
import { styled } from '@mui/material/styles';
import { X } from 'lucide-react';
import type { KeyTestResult } from '../../types/certificates';
import { AppIconButton } from '../common/actions/AppIconButton';
import { type Status, StatusIcon } from '../common/icons/Status';

/**
 * Half the button size is subtracted so that the centre of the close button lies `rightRailCentre`
 * from the right edge. Border, icon and button take their colour from the status.
 */
const Line = styled('div')(({ theme: { look, typography } }) => ({
  ...typography.body2,
  flexShrink: 0,
  display: 'flex',
  alignItems: 'center',
  gap: 8,
  padding: `8px ${look.size.rightRailCentre - look.size.iconButtonSmall / 2}px 8px ${look.size.panelPadding}px`,
  borderBottom: '1px solid',
  '& > .text': { flex: 1 },
  '& svg': { color: 'inherit' },
  '& button': { color: 'inherit' },
}));

const answer = ({
  cancel,
  success,
}: KeyTestResult): readonly [Status & ('done' | 'bad' | 'warning'), string] => {
  // Has to come first: a cancelled test is a warning, whatever `success` says.
  if (cancel) return ['warning', 'Тестирование контейнера было отменено пользователем'];
  return success
    ? ['done', 'Контейнер закрытого ключа доступен']
    : ['bad', 'Контейнер закрытого ключа недоступен'];
};

interface KeyTestLineProps {
  readonly result: KeyTestResult;
  readonly close: () => void;
}

/** Result of a private key test, shown above the details of the certificate. */
export function KeyTestLine({ result, close }: KeyTestLineProps) {
  const [status, text] = answer(result);
  return (
    <Line
      role="status"
      sx={({ look: { status: colours } }) => ({
        color: colours[status].textOnTint,
        backgroundColor: colours[status].tint,
        borderColor: colours[status].line,
      })}
    >
      <StatusIcon status={status} size={16} />
      <span className="text">{text}</span>
      <AppIconButton small title="Закрыть" icon={<X size={18} />} clickAction={close} />
    </Line>
  );
}
