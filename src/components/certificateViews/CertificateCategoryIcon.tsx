import { useTheme } from '@mui/material/styles';
import type { LucideIcon } from 'lucide-react';
import type { PkiItem } from '../../types/pkiItem';
import { IconBadge } from '../common/icons/IconBadge';
import { CERTIFICATE_ICONS } from './certificateIcons';

const ICONS: Readonly<Record<string, LucideIcon>> = CERTIFICATE_ICONS;

interface CertificateCategoryIconProps {
  /** Store of the certificate, such as "MY", or one of "CRL" and "KEYS". */
  readonly category?: string;
  /** Undefined if the certificate has not been checked yet. */
  readonly status?: PkiItem['status'];
  /**
   * True if `status` is false only because the revocation status is unknown, or because the certificate must be imported first.
   */
  readonly isUnproven?: boolean;
  readonly size?: number;
}

/** Icon for the kind of a certificate, with a badge if it is not valid. Callers must also tell the status in words. */
export function CertificateCategoryIcon({
  category = '',
  status,
  isUnproven,
  size = 24,
}: CertificateCategoryIconProps) {
  const { look } = useTheme();
  // Certificates that are in no store of this computer belong to other people, like those in the address book.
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
