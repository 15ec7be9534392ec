import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { type ReactNode, useEffect, useState } from 'react';
import type { ContactEntry } from '../../store/contacts/contactsState';
import { loadDirectoryDetails } from '../../store/contacts/loadContacts';
import { useAppDispatch } from '../../store/state';
import { ContactCertificateCard } from '../certificateViews/ContactCertificateCard';
import { ContactAvatarHeader } from '../common/ContactAvatarHeader';
import { PanelBody } from '../common/layout';
import { useTabRoute } from '../shell/tabPlace';
import { ContactFacts } from './ContactFacts';

interface ContactDetailsProps {
  readonly contact: ContactEntry;
  /** To what lies below. */
  readonly back?: () => void;
  /** Icon buttons at the head. */
  readonly children?: ReactNode;
}

/** A person with all data and certificates; of one in the basket, the data alone. */
export function ContactDetails({ contact, back, children }: ContactDetailsProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [isOnCertificates, setIsOnCertificates] = useState(false);
  const { id, fullName, middleName, surname, photo, certificates, isInTheBasket } = contact;
  const name = contact.name || (surname || middleName ? '' : fullName);
  const hasCertificates = !isInTheBasket && Boolean(certificates?.length);

  useEffect(() => {
    void dispatch(loadDirectoryDetails(id));
  }, [dispatch, id]);

  return (
    <>
      <ContactAvatarHeader {...{ name, middleName, surname, photo, back }} deleted={Boolean(isInTheBasket)}>
        {children}
      </ContactAvatarHeader>
      {!isInTheBasket && (
        <Tabs
          value={hasCertificates && isOnCertificates ? 1 : 0}
          onChange={(_, value: number) => setIsOnCertificates(value === 1)}
          aria-label="Контакт"
          sx={{ flexShrink: 0, px: 3 }}
        >
          <Tab label="Данные контакта" />
          {hasCertificates && <Tab label="Сертификат" />}
        </Tabs>
      )}
      <PanelBody key={`${id} ${isOnCertificates}`}>
        {hasCertificates && isOnCertificates ? (
          certificates!.map((certificate) => (
            <ContactCertificateCard
              key={certificate.hash ?? certificate.id}
              certificate={certificate}
              fullRoute={route}
            />
          ))
        ) : (
          <ContactFacts contact={contact} />
        )}
      </PanelBody>
    </>
  );
}
