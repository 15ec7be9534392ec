import { contactsActions } from '../../store/contacts/contactsSlice';
import type { Area } from '../shell/area';

/**
 * Adds and removes the certificates that the user ticks for a contact. The contact form opens the certificate picker with the
 * `typeOperation` "newContact/" plus the key of its tab.
 */
export const certificateOwners: Area['certificateOwners'] = {
  newContact: {
    add: (certificate, { key }) => contactsActions.addContactCertificate({ index: key, certificate }),
    remove: (certificate, { key }) => contactsActions.removeContactCertificate({ index: key, certificate }),
  },
};
