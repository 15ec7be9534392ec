/*
 * Shows one contact under a header with its photo, on a page of data and, if there are
 * certificates, a second page with a card for each of them. The contact comes from the parent, and
 * an effect requests the photo and directory details when the expected field is missing. The
 * loaded data is not returned here but is expected to arrive in a new `contact`. The open page is
 * local state, limited by whether certificates exist at the moment.
 */
import { type ReactNode, useEffect, useId, useState } from 'react';
import { AddressBookType } from '../../constants/addressBooks';
import type { ContactEntry } from '../../store/contacts/contactsState';
import { loadContactPhoto, loadDirectoryDetails } from '../../store/contacts/loadContacts';
import { useAppDispatch } from '../../store/state';
import { ContactCertificateCard } from '../certificateViews/ContactCertificateCard';
import { ContactAvatarHeader } from '../common/icons/ContactAvatarHeader';
import { PanelBody } from '../common/layout';
import { PageTabs } from '../common/panels/PageTabs';
import { TabPanel } from '../common/panels/TabPanel';
import { useTabRoute } from '../shell/tabPlace';
import { ContactInfoView } from './ContactInfoView';

interface ContactDetailsProps {
  readonly contact: ContactEntry;
  /** Returns to the panel that the details cover. */
  readonly back?: () => void;
  /** Icon buttons for the header. */
  readonly children?: ReactNode;
}

/** Shows a contact with all data and certificates. A deleted contact (`isInTheBasket`) is shown without certificates. */
export function ContactDetails({ contact, back, children }: ContactDetailsProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // The user's wish, not the page shown: it can stay true while there are no certificates to show.
  // `page` below combines both.
  const [isOnCertificates, setIsOnCertificates] = useState(false);
  const { id, fullName, middleName, surname, photo, certificates, isInTheBasket, modifyTimeStamp } = contact;
  // `fullName` stands in only if name, surname and middle name are all empty. With just a surname
  // the name stays empty, so the header does not get the surname a second time inside `fullName`.
  const name = contact.name || (surname || middleName ? '' : fullName);
  const hasCertificates = !isInTheBasket && Boolean(certificates?.length);
  // Shared by the tabs and the panel to connect them. A deleted contact has no tabs, so its panel
  // does not get the id.
  const row = useId();
  // If the certificates disappear while their page is open, this falls back to 0, and it returns
  // to 1 once they are loaded again. Page 1 therefore guarantees a list that is not empty, which
  // `certificates!` below relies on.
  const page = hasCertificates && isOnCertificates ? 1 : 0;

  // Reloading the contact list drops photos and the certificates of directory contacts, so load them again.
  const isRead = (contact.type === AddressBookType.LDAP ? certificates : photo) !== undefined;
  // Only undefined counts as not loaded; null or an empty list stops further requests. The time
  // stamp is a dependency so that a changed contact whose field is still missing is requested
  // again. Both requests are sent whatever the type of the contact, and neither is awaited.
  useEffect(() => {
    if (isRead) return;
    void dispatch(loadDirectoryDetails([id]));
    void dispatch(loadContactPhoto(id));
  }, [dispatch, id, isRead, modifyTimeStamp]);

  // The key of the panel contains the contact and the chosen tab, so React mounts the body anew
  // when either changes, and no state of the previous page is carried over.
  return (
    <>
      <ContactAvatarHeader {...{ name, middleName, surname, photo, back }} deleted={Boolean(isInTheBasket)}>
        {children}
      </ContactAvatarHeader>
      {!isInTheBasket && (
        <PageTabs
          {...{ row }}
          label="Контакт"
          titles={['Данные контакта', ...(hasCertificates ? ['Сертификат'] : [])]}
          value={page}
          onChange={(next) => setIsOnCertificates(next === 1)}
        />
      )}
      <TabPanel
        as={PanelBody}
        key={`${id} ${isOnCertificates}`}
        row={isInTheBasket ? undefined : row}
        index={page}
      >
        {page === 1 ? (
          certificates!.map((certificate) => (
            <ContactCertificateCard
              key={certificate.hash ?? certificate.id}
              certificate={certificate}
              fullRoute={route}
            />
          ))
        ) : (
          <ContactInfoView contact={contact} />
        )}
      </TabPanel>
    </>
  );
}
