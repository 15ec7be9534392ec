/*
 * Shows one chosen recipient as a removable chip, with a card in the tooltip that gives the
 * details. The contact passed in serves as the key for two store selectors, one for the current
 * record and one for a problem with it. The current record wins for everything on display, and the
 * chosen one stands in when none is found. That same lookup decides the deleted mark on the
 * avatar, the certificate icons and whether the card offers the button to the contact. Removal is
 * left to the caller through `remove`.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Chip from '@mui/material/Chip';
import { UserRound, X } from 'lucide-react';
import { editContact } from '../../../store/contacts/contactTabs';
import {
  nameOfRecipient,
  selectRecipient,
  selectRecipientProblem,
} from '../../../store/documents/run/recipients';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { LocalContact } from '../../../types/contacts';
import { KeptCertificateIcon } from '../../certificateViews/KeptCertificateIcon';
import { ContactAvatar } from '../../common/icons/ContactAvatar';
import { LightTooltip } from '../../common/text/LightTooltip';

/**
 * Upper limit of certificate icons in the card; the rest are only counted.
 */
const MOST_PICTURES = 3;

/** A recipient who was chosen as a contact, with the certificates that the contact has now. */
export function ChosenContactChip({
  contact: chosen,
  remove,
}: {
  readonly contact: LocalContact;
  readonly remove: () => void;
}) {
  const dispatch = useAppDispatch();
  const found = useAppSelector((state) => selectRecipient(state, chosen));
  // A truthy problem has two effects: the chip turns to the error colour, and the text itself
  // appears in the card.
  const problem = useAppSelector((state) => selectRecipientProblem(state, chosen));
  // Without the fallback, a recipient whose record is not found would have no name or organization
  // to show, and the user could not tell which chip to remove.
  const contact = found ?? chosen;
  const { organization } = contact;
  // Read from `found`, not from `contact`, so that certificates carried by the chosen copy are not
  // shown when the current record is missing.
  const certificates = found?.certificates;
  const label = nameOfRecipient(contact);
  const shown = certificates?.slice(0, MOST_PICTURES) ?? [];
  // With 5 certificates, 3 icons are followed by "+2". With 2, the surplus is 0 and no number
  // appears. Without a list, both values are empty or 0 and the whole row is left out.
  const surplus = (certificates?.length ?? 0) - shown.length;
  return (
    <LightTooltip
      placement="bottom-start"
      title={
        <>
          <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, typography: 'body2' }}>
            <ContactAvatar contact={contact} isDeleted={!found} />
            <div>
              <Box sx={{ typography: 'subtitle2' }}>{label}</Box>
              {organization && <Box sx={{ color: 'text.secondary' }}>{organization}</Box>}
              {problem && <Box sx={{ color: 'error.main' }}>{problem}</Box>}
              {shown.length > 0 && (
                <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: 1 }}>
                  {shown.map((certificate, place) => (
                    <KeptCertificateIcon key={place} certificate={certificate} />
                  ))}
                  {surplus > 0 && `+${surplus}`}
                </Box>
              )}
            </div>
          </Box>
          {found && (
            <Button
              variant="text"
              startIcon={<UserRound size={18} />}
              sx={{ mt: 1, ml: -1 }}
              onClick={() => dispatch(editContact(found.id))}
            >
              О контакте
            </Button>
          )}
        </>
      }
    >
      <Chip
        variant="outlined"
        // Disables the usual tooltip for texts that do not fit, because `LightTooltip` shows the whole name.
        data-tip=""
        color={problem ? 'error' : 'default'}
        avatar={<ContactAvatar contact={contact} size={24} isDeleted={!found} />}
        label={label}
        deleteIcon={
          <X size={16} role="button" aria-label="Удалить сертификат" data-tip="Удалить сертификат" />
        }
        onDelete={remove}
      />
    </LightTooltip>
  );
}
