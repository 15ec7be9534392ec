/*
 * Lays the details of one contact over the panel it was opened from, with buttons to edit it, open
 * it in a tab or close. Going back uncovers the panel below, whereas the buttons for tabs close
 * everything first.
 */
import Box from '@mui/material/Box';
import { ExternalLink, Pencil, X } from 'lucide-react';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { editContact, openContact } from '../../../store/contacts/contactTabs';
import { type AppThunk, useAppDispatch } from '../../../store/state';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { ContactDetails } from '../ContactDetails';

interface ContactDetailsPanelProps {
  readonly contact: ContactEntry;
  /** Returns to the covered panel. */
  readonly back: () => void;
  /** Closes both panels. */
  readonly close: () => void;
}

/** Shows the details of a contact. They cover the panel in which contacts are chosen. */
export function ContactDetailsPanel({ contact, back, close }: ContactDetailsPanelProps) {
  const dispatch = useAppDispatch();
  // Closes both panels and then opens the tab, so neither is left open behind it. It takes the
  // thunk undispatched, which keeps this order in one place for both buttons.
  const leaveFor = (tab: AppThunk): void => {
    close();
    dispatch(tab);
  };
  // Absolute position with inset 0 fills the nearest positioned ancestor, so the covered panel has
  // to be inside a positioned element. The background hides what lies beneath.
  return (
    <Box
      sx={{
        position: 'absolute',
        inset: 0,
        zIndex: 1,
        display: 'flex',
        flexDirection: 'column',
        backgroundColor: 'background.paper',
      }}
    >
      <ContactDetails contact={contact} back={back}>
        <AppIconButton
          title="Редактировать"
          icon={<Pencil />}
          clickAction={() => leaveFor(editContact(contact.id))}
        />
        <AppIconButton
          title="В новой вкладке"
          icon={<ExternalLink />}
          clickAction={() => leaveFor(openContact(contact.id))}
        />
        <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />
      </ContactDetails>
    </Box>
  );
}
