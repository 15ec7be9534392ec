import { useTheme } from '@mui/material/styles';
import type { LucideIcon } from 'lucide-react';
import type { PkiItem } from '../../types/pkiItem';
import { IconBadge } from '../common/icons/IconBadge';
import { CERTIFICATE_ICONS } from './certificateIcons';

const ICONS: Readonly<Record<string, LucideIcon>> = CERTIFICATE_ICONS;

interface CertificateCategoryIconProps {
  /** Of the store, or "CRL" and "KEYS". */
  readonly category?: string;
  /** Nothing while nobody has checked the certificate: then it is neither valid nor broken. */
  readonly status?: PkiItem['status'];
  /** Nothing speaks against it, but nobody can tell whether it holds. */
  readonly isUnproven?: boolean;
  readonly size?: number;
}

/** A certificate by its kind, and whether it is valid. Its word stands beside it or in a tooltip. */
export function CertificateCategoryIcon({
  category = '',
  status,
  isUnproven,
  size = 24,
}: CertificateCategoryIconProps) {
  const { look } = useTheme();
  // What is no authority and not the user's own belongs to somebody else.
  const Icon = ICONS[category] ?? CERTIFICATE_ICONS.AddressBook;
  const isPlain = category === 'KEYS' || category === 'Request';
  const color = status || isPlain ? look.certificate.valid : look.certificate.invalid;
  const picture = <Icon size={size} color={color} style={{ flexShrink: 0 }} aria-hidden />;
  return status === false && !isPlain ? (
    <IconBadge badge={isUnproven ? 'missing' : 'bad'} size={12}>
      {picture}
    </IconBadge>
  ) : (
    picture
  );
}
