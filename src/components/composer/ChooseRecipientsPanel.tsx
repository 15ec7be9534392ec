import { useMemo, useState } from 'react';
import { selectRecipientCandidates } from '../../store/contacts/contactLists';
import type { ContactEntry } from '../../store/contacts/contactsState';
import { contactsInTree } from '../../store/contacts/treeRows';
import { personWithAddress } from '../../shared/mail/addresses';
import { emailsOf, wholeNameOf } from '../../store/mail/drafts/peopleByAddress';
import { useAppSelector } from '../../store/state';
import { DialogButtonRow } from '../common/dialogs/DialogButtonRow';
import { PanelBody } from '../common/layout';
import { SearchField } from '../common/fields/SearchField';
import { TickLine } from '../common/fields/TickLine';
import { ContactDetailsPanel } from '../contacts/tree/ContactDetailsPanel';
import { ContactGroupTree } from '../contacts/tree/ContactGroupTree';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { TopBarDrawer } from '../shell/topBar/TopBarDrawer';

interface ChooseRecipientsPanelProps {
  readonly isOpen: boolean;
  readonly close: () => void;
  /** Called when the user confirms the choice. If undefined, the panel has no buttons, and each tick takes effect at once. */
  readonly accept?: () => void;
  /** `entry` has a name and an address, because several people can have the same address. */
  readonly isChosen: (entry: string) => boolean;
  readonly add: (entries: readonly string[]) => void;
  readonly remove: (entries: readonly string[]) => void;
}

const entriesOf = (contact: ContactEntry): readonly string[] =>
  emailsOf(contact).map((email) => personWithAddress(wholeNameOf(contact), email));

/** Panel for choosing contacts, or whole groups, from the local address books. */
export function ChooseRecipientsPanel({
  isOpen,
  close,
  accept,
  isChosen,
  add,
  remove,
}: ChooseRecipientsPanelProps) {
  const everybody = useAppSelector(selectRecipientCandidates);
  const people = useMemo(() => everybody.filter(({ email }) => email), [everybody]);
  const [searchString, setSearchString] = useState('');
  const [shown, setShown] = useState<ContactEntry>();
  const isTicked = (contact: ContactEntry): boolean =>
    isChosen(personWithAddress(wholeNameOf(contact), contact.email ?? ''));
  const { localAddressBooks, nestedGroups, groupByContact } = useAppSelector((state) => state.contacts);
  const found = useMemo(
    () =>
      contactsInTree({ localAddressBooks, nestedGroups, groupByContact }, { contacts: people, searchString }),
    [localAddressBooks, nestedGroups, groupByContact, people, searchString],
  );
  const areAllTicked = found.length > 0 && found.every(isTicked);

  // Changes all contacts in one step, because thousands of single steps would each update the list.
  const change = (contacts: readonly ContactEntry[], isWanted: boolean): void =>
    (isWanted ? add : remove)(
      contacts.filter((contact) => isTicked(contact) !== isWanted).flatMap(entriesOf),
    );
  return (
    <TopBarDrawer isOpen={isOpen} close={close} title="Добавить получателей" width={600}>
      {/* The list itself scrolls, because it renders only the people in view. */}
      <PanelBody sx={{ display: 'flex', flexDirection: 'column', overflow: 'hidden' }}>
        <SearchField autoFocus value={searchString} onChange={setSearchString} />
        <TickLine
          label="Выбрать все"
          checked={areAllTicked}
          disabled={found.length === 0}
          onChange={() => change(found, !areAllTicked)}
        />
        <ContactGroupTree
          contacts={people}
          searchString={searchString}
          isTicked={isTicked}
          onContact={(contact) => change([contact], !isTicked(contact))}
          onGroup={({ contacts }) => change(contacts, !contacts.every(isTicked))}
          onDetails={setShown}
          empty={<EmptyTabPlaceholder tab="contacts" rightPanel isFiltered={people.length > 0} />}
        />
        {shown && <ContactDetailsPanel contact={shown} back={() => setShown(undefined)} close={close} />}
      </PanelBody>
      {accept && <DialogButtonRow acceptTitle="Выбрать" acceptAction={accept} cancelAction={close} />}
    </TopBarDrawer>
  );
}
