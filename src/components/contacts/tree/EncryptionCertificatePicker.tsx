/*
 * Offers the contacts that can receive encrypted documents in a tree with checkboxes. The choice
 * itself belongs to the caller, which answers `isChosen` and gets one contact or all contacts of a
 * group through `toggle`. Only the contact whose details are shown is kept here.
 */
import { useMemo, useState } from 'react';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { selectRecipientCandidates } from '../../../store/contacts/contactLists';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { canReceive } from '../../../store/documents/run/recipients';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { ContactChoiceProps } from '../../shell/area';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { ContactDetailsPanel } from './ContactDetailsPanel';
import { ContactGroupTree } from './ContactGroupTree';

/**
 * The contacts tab of the certificate picker. The user chooses contacts or whole groups, with their certificates for encryption.
 */
export function EncryptionCertificatePicker({ searchString, isChosen, toggle }: ContactChoiceProps) {
  const dispatch = useAppDispatch();
  const everybody = useAppSelector(selectRecipientCandidates);
  // Without the memo, each render would pass a new array to the tree, which would then rebuild its
  // rows.
  const contacts = useMemo(() => everybody.filter(canReceive), [everybody]);
  const [shown, setShown] = useState<ContactEntry>();

  // Covers the case that there are no recipients at all. The `empty` placeholder of the tree is
  // for a search that finds none. This return has to stay below the hooks, which must run in each
  // render.
  if (contacts.length === 0) return <EmptyTabPlaceholder tab="chooseRecipients" rightPanel />;
  return (
    <>
      <ContactGroupTree
        contacts={contacts}
        searchString={searchString}
        isTicked={isChosen}
        onContact={(contact) => toggle([contact])}
        onGroup={(row) => toggle(row.contacts)}
        onDetails={setShown}
        empty={<EmptyTabPlaceholder tab="chooseContacts" rightPanel isFiltered />}
      />
      {shown && (
        <ContactDetailsPanel
          contact={shown}
          back={() => setShown(undefined)}
          close={() => dispatch(certificatesActions.changeSettingsCertificatesPanel({ show: false }))}
        />
      )}
    </>
  );
}
