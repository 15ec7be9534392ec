import { contactsActions } from '../../store/contacts/contactsSlice';
import type { Area } from '../shell/area';

/** The form of a contact takes certificates under "newContact/" and the key of its tab. */
export const certificateOwners: Area['certificateOwners'] = {
  newContact: {
    add: (certificate, { key }) => contactsActions.addContactCertificate({ index: key, certificate }),
    remove: (certificate, { key }) => contactsActions.removeContactCertificate({ index: key, certificate }),
  },
};
