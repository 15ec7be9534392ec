import { useTheme } from '@mui/material/styles';
import { Lock, LockOpen, type LucideIcon, Shield, ShieldCheck, ShieldX } from 'lucide-react';
import { useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { MailMessage } from '../../../types/mailMessage';
import type { Look } from '../../theme/theme';

type Protected = Pick<
  MailMessage,
  'isDecrypted' | 'decryptStatus' | 'isSigned' | 'verifyStatus' | 'certificate'
>;

interface Picture {
  readonly Icon: LucideIcon;
  readonly color: keyof Look['letter'];
  readonly name: string;
}

/** Of a letter that is both signed and encrypted the encryption is told. */
function pictureOf({ isDecrypted, decryptStatus, isSigned, verifyStatus, certificate }: Protected): Picture {
  if (isDecrypted)
    return decryptStatus
      ? { Icon: LockOpen, color: 'protected', name: 'Письмо расшифровано' }
      : { Icon: Lock, color: 'broken', name: 'Не удалось расшифровать письмо' };
  if (!isSigned) return { Icon: Shield, color: 'plain', name: 'Письмо не защищено' };
  return verifyStatus && certificate?.status
    ? { Icon: ShieldCheck, color: 'protected', name: 'Подпись действительна' }
    : { Icon: ShieldX, color: 'broken', name: 'Подпись недействительна' };
}

/** How a letter is protected, and whether that holds. */
export function ProtectionIcon({ letter }: { readonly letter: Protected }) {
  const { look } = useTheme();
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const { Icon, color, name } = pictureOf(letter);
  const isUnsure = isProviderMissing && color !== 'plain';
  return (
    <span role="img" aria-label={name} data-tip={name} style={{ display: 'flex' }}>
      <Icon size={18} color={look.letter[isUnsure ? 'noProvider' : color]} aria-hidden />
    </span>
  );
}
