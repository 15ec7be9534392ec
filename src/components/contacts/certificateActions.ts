import { Link2, UserPlus } from 'lucide-react';
import { createContactsFromCertificates } from '../../store/contacts/certificateContacts';
import { contactsActions } from '../../store/contacts/contactsSlice';
import type { Area } from '../shell/area';

/** Toolbar buttons for other people's certificates: bind one to a contact, or create contacts from them. */
export const certificateActions: Area['certificateActions'] = [
  {
    text: 'Привязать к контакту',
    icon: Link2,
    sections: ['AddressBook'],
    order: 60,
    run: ([certificate]) => contactsActions.setBoundCertificate(certificate),
  },
  {
    text: 'Создать контакт',
    icon: UserPlus,
    sections: ['AddressBook'],
    order: 61,
    takes: 'some',
    run: (certificates, route) => createContactsFromCertificates(certificates, route),
  },
];
