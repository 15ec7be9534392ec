import { ONE_DAY } from '../../constants/time';
import { isPast } from '../../shared/text/isPast';
import type { DateOrIso } from '../../types/fileInfo';
import { StatusIcon } from '../common/icons/Status';
import { theme } from '../theme/theme';

/** 30 days, which is enough time to request a new certificate. */
const EXPIRES_SOON = 30 * ONE_DAY;

interface ExpiryDateProps {
  readonly moment: DateOrIso;
  readonly format: (moment: DateOrIso) => string;
}

/** The date on which a certificate expires, marked if it has passed or is near. */
export function ExpiryDate({ moment, format }: ExpiryDateProps) {
  if (!isPast(moment, EXPIRES_SOON)) return format(moment);
  const status = isPast(moment) ? 'bad' : 'warning';
  return (
    <span
      style={{ display: 'flex', alignItems: 'center', gap: 8, color: theme.look.status[status].textOnTint }}
    >
      <StatusIcon status={status} size={16} />
      {format(moment)}
    </span>
  );
}
