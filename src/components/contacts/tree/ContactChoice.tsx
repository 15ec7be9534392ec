/*
 * Offers the contacts that can receive encrypted data as a tree in which single contacts or whole
 * groups are ticked. The ticks belong to the parent, which supplies isChosen and toggle; only the
 * contact whose details are shown is kept here. Those details open in an overlay on top of the
 * tree.
 */
import { useMemo, useState } from 'react';
import { PRESENT_KEYS } from '../../../store/certificates/lists';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { selectRecipientCandidates } from '../../../store/contacts/contactLists';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { LocalContact } from '../../../types/contacts';
import type { ContactChoiceProps } from '../../shell/area';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { ContactInfoOverlay } from './ContactInfoOverlay';
import { ContactGroupTree } from './ContactGroupTree';

/** Files and letters can be encrypted for nobody else. */
const canReceive = ({ certificates }: LocalContact): boolean =>
  Boolean(certificates?.length) &&
  certificates!.every(({ publicKeyAlgorithm }) => PRESENT_KEYS.includes(publicKeyAlgorithm ?? ''));

/** Contacts with all their certificates, alone or a whole group of them, for the panel that certificates are chosen in. */
export function ContactChoice({ searchString, isChosen, toggle }: ContactChoiceProps) {
  const dispatch = useAppDispatch();
  const everybody = useAppSelector(selectRecipientCandidates);
  // One unsuitable certificate excludes the whole contact: with two certificates of which one has
  // an algorithm outside PRESENT_KEYS, the contact is not listed.
  const contacts = useMemo(() => everybody.filter(canReceive), [everybody]);
  const [shown, setShown] = useState<ContactEntry>();

  const toggleAll = (inside: readonly ContactEntry[]): void => {
    // Must be settled before the loop, because toggle changes what is chosen. If one of three
    // contacts is chosen, this is false and the other two are toggled on; if all three are, it is
    // true and all are toggled off. An empty group changes nothing.
    const areChosen = inside.every(isChosen);
    for (const contact of inside) if (isChosen(contact) === areChosen) toggle(contact);
  };
  // Covers the case of no suitable contacts at all. A search without matches is left to the tree,
  // which gets its own placeholder with isFiltered.
  if (contacts.length === 0) return <EmptyTabPlaceholder tab="chooseContacts" rightPanel />;
  return (
    <>
      <ContactGroupTree
        contacts={contacts}
        searchString={searchString}
        isTicked={isChosen}
        onContact={toggle}
        onGroup={(row) => toggleAll(row.contacts)}
        onDetails={setShown}
        empty={<EmptyTabPlaceholder tab="chooseContacts" rightPanel isFiltered />}
      />
      {shown && (
        <ContactInfoOverlay
          contact={shown}
          back={() => setShown(undefined)}
          close={() => dispatch(certificatesActions.changeSettingsCertificatesPanel({ show: false }))}
        />
      )}
    </>
  );
}
