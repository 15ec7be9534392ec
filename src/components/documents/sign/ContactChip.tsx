/*
 * Shows a contact as a removable chip whose card gives the name, the organization and the first
 * certificates. Everything comes from the `contact` property, with no lookup in the store, so the
 * chip changes only when the caller passes other data. The caller also owns the list of
 * recipients: the cross merely calls `remove`.
 */
import Box from '@mui/material/Box';
import Chip from '@mui/material/Chip';
import { X } from 'lucide-react';
import type { LocalContact } from '../../../types/contacts';
import { KeptCertificateIcon } from '../../certificateViews/KeptCertificateIcon';
import { ContactAvatar } from '../../common/ContactAvatar';
import { LightTooltip } from '../../common/LightTooltip';

const MOST_PICTURES = 3;

/** A recipient who was chosen as a contact, with all certificates at once. */
export function ContactChip({
  contact,
  remove,
}: {
  readonly contact: LocalContact;
  readonly remove: () => void;
}) {
  const { name, surname, middleName, organization, certificates } = contact;
  // The middle name is used only if the surname is empty, so "A", "B", "C" gives "A B", and "A",
  // "", "C" gives "A C". The filter drops empty parts, which would otherwise leave a stray space.
  const label = [name, surname || middleName].filter(Boolean).join(' ');
  const shown = certificates?.slice(0, MOST_PICTURES) ?? [];
  // Counted against `shown`, so it cannot be negative: 4 certificates give 3 icons and "+1", and a
  // missing list gives 0.
  const surplus = (certificates?.length ?? 0) - shown.length;
  return (
    <LightTooltip
      placement="bottom-start"
      title={
        <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, typography: 'body2' }}>
          <ContactAvatar contact={contact} />
          <div>
            <Box sx={{ typography: 'subtitle2' }}>{label}</Box>
            {organization && <Box sx={{ color: 'text.secondary' }}>{organization}</Box>}
            <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: 1 }}>
              {shown.map((certificate, place) => (
                <KeptCertificateIcon key={place} certificate={certificate} />
              ))}
              {surplus > 0 && `+${surplus}`}
            </Box>
          </div>
        </Box>
      }
    >
      <Chip
        variant="outlined"
        // The card tells the whole name, too.
        data-tip=""
        avatar={<ContactAvatar contact={contact} size={24} />}
        label={label}
        sx={{ maxWidth: 320 }}
        deleteIcon={
          <X size={16} role="button" aria-label="Удалить сертификат" data-tip="Удалить сертификат" />
        }
        onDelete={remove}
      />
    </LightTooltip>
  );
}
