/*
 * Turns a letter's encryption and signature state into one icon, a colour key and a Russian
 * description, and draws them. protectionIconOf is a pure function of the letter and the
 * missing-provider flag, so marks.test.tsx can check it without rendering. ProtectionIcon supplies
 * the flag from the store and looks the colour key up in the theme. The description serves both as
 * accessible name and as tooltip, which is why the svg itself is hidden from screen readers.
 */
import { useTheme } from '@mui/material/styles';
import {
  Lock,
  LockOpen,
  type LucideIcon,
  Shield,
  ShieldCheck,
  ShieldEllipsis,
  ShieldQuestionMark,
  ShieldX,
} from 'lucide-react';
import { letterVerdict, signerInWords } from '../../../shared/mail/letterVerdict';
import { useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { MailMessage } from '../../../types/mailMessage';
import type { Look } from '../../theme/theme';

interface Picture {
  readonly Icon: LucideIcon;
  readonly color: keyof Look['letter'];
  readonly name: string;
}

const SIGNATURES = {
  good: { Icon: ShieldCheck, color: 'protected' },
  bad: { Icon: ShieldX, color: 'broken' },
  warning: { Icon: ShieldQuestionMark, color: 'noProvider' },
  working: { Icon: ShieldEllipsis, color: 'plain' },
} as const;

/**
 * The order matters: a successful decryption wins over a running check, so an opened letter keeps
 * its open lock while its signature is still being verified.
 */
function envelopeOf({ decryptStatus, reDecrypted, isBeingChecked }: MailMessage): Picture {
  if (decryptStatus) return { Icon: LockOpen, color: 'protected', name: 'Письмо расшифровано' };
  if (isBeingChecked) return { Icon: Lock, color: 'plain', name: 'Письмо расшифровывается' };
  // Unless decryption was attempted, it is unknown whether the letter can be decrypted.
  return reDecrypted
    ? { Icon: Lock, color: 'broken', name: 'Не удалось расшифровать письмо' }
    : { Icon: Lock, color: 'plain', name: 'Письмо зашифровано' };
}

/** The icon of an encrypted letter shows the encryption. After decryption, its colour shows the signature, if there is one. */
export function protectionIconOf(letter: MailMessage, isProviderMissing: boolean): Picture {
  const { isDecrypted, decryptStatus, isSigned } = letter;
  const verdict = letterVerdict(letter, isProviderMissing);
  const { status, warning } = verdict;
  const text = [verdict.text, warning ?? signerInWords(verdict)].filter(Boolean).join('. ');
  if (isDecrypted) {
    const envelope = envelopeOf(letter);
    // The signature recolours the lock only once the letter is open. With status "bad" the result
    // is LockOpen in "broken", and the name tells both facts.
    if (isSigned && decryptStatus)
      return { ...envelope, color: SIGNATURES[status].color, name: `${envelope.name}. ${text}` };
    // A missing provider replaces even the "broken" colour of a failed decryption; icon and name
    // stay.
    return isProviderMissing ? { ...envelope, color: 'noProvider' } : envelope;
  }
  if (!isSigned) return { Icon: Shield, color: 'plain', name: 'Письмо не защищено' };
  return { ...SIGNATURES[status], name: text };
}

export function ProtectionIcon({ letter }: { readonly letter: MailMessage }) {
  const { look } = useTheme();
  const { Icon, color, name } = protectionIconOf(letter, useAppSelector(selectIsProviderMissing));
  return (
    <span role="img" aria-label={name} data-tip={name} style={{ display: 'flex' }}>
      <Icon size={18} color={look.letter[color]} aria-hidden />
    </span>
  );
}
