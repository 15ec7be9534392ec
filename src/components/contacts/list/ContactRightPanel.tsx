/*
 * Reads the selected contact and the panel width from the store and shows the contact's details,
 * or a placeholder if there is none. A new width is dispatched to be saved and comes back through
 * the store.
 */
import { selectContact } from '../../../store/contacts/contactLists';
import { savePanelWidth } from '../../../store/contacts/tableLayout';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { SidePanel } from '../../common/panels/SidePanel';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { ContactDetails } from '../ContactDetails';

/** Shows the selected contact beside the list. */
export function ContactRightPanel() {
  const dispatch = useAppDispatch();
  // Looked up by id on each store change, so the panel follows both a new selection and edits to
  // the contact.
  const contact = useAppSelector((state) => selectContact(state, state.contacts.selectedContactId));
  const width = useAppSelector(({ contacts }) => contacts.widthRightPanel);
  return (
    <SidePanel label="Контакт" most={0.55} width={width} onWidth={(next) => dispatch(savePanelWidth(next))}>
      {contact ? <ContactDetails contact={contact} /> : <EmptyTabPlaceholder tab="contactInfo" />}
    </SidePanel>
  );
}
