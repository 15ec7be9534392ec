/*
 * Shows a card for each certificate in the draft that belongs to the current tab, or a placeholder
 * if there is nothing to show. Removal goes through the store, which then supplies the shorter
 * list.
 */
import { contactsActions } from '../../../store/contacts/contactsSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import { ContactCertificateCard } from '../../certificateViews/ContactCertificateCard';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';

/** The certificates of the contact that is edited in this tab. */
export function DraftCertificates() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const index = useTabKey();
  // The draft for this tab must be in the store before this component renders, or reading
  // `certificates` throws.
  const { certificates } = useAppSelector(({ contacts }) => contacts.drafts[index]!);
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  // A missing provider hides the cards even if the draft has certificates.
  if (certificates.length === 0 || isProviderMissing)
    return <EmptyTabPlaceholder tab="contactCertificates" />;
  return certificates.map((certificate) => (
    <ContactCertificateCard
      key={certificate.hash ?? certificate.id}
      certificate={certificate}
      fullRoute={route}
      onRemove={() => dispatch(contactsActions.removeContactCertificate({ index, certificate }))}
    />
  ));
}
