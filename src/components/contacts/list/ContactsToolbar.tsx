/*
 * Derives the toolbar of the contacts list from the store: which actions are offered and which of
 * them are disabled. The chosen contacts are reduced to a few flags, and these flags guard the
 * actions, which dispatch thunks with the chosen ids. Lists and the basket have separate sets of
 * actions behind a common one for opening. Moving to a group and deleting for good take two steps:
 * the click stores the contacts in local state, which opens a panel or dialog, and the answer
 * there dispatches the change.
 */
import {
  ExternalLink,
  FolderInput,
  PanelRight,
  Pencil,
  RotateCcw,
  Send,
  SquarePen,
  Trash2,
  Upload,
  Users,
} from 'lucide-react';
import { useState } from 'react';
import { AddressBookType } from '../../../constants/addressBooks';
import { withMail } from '../../../shared/withMail';
import {
  changeContactsBasketState,
  deleteContacts,
  moveContactsToGroup,
} from '../../../store/contacts/changeContacts';
import { isWritable, selectChosenContacts, selectSortedContacts } from '../../../store/contacts/contactLists';
import { contactsActions } from '../../../store/contacts/contactsSlice';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { editContact, openContact } from '../../../store/contacts/contactTabs';
import { openDuplicates } from '../../../store/contacts/duplicates';
import { exportContactsToVCard } from '../../../store/contacts/vCards';
import { sendContactsAsAttachment, writeToContacts } from '../../../store/contacts/writeToContacts';
import { selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MenuAction } from '../../common/actions/ActionMenu';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { Toolbar } from '../../common/actions/Toolbar';
import { useTabRoute } from '../../shell/tabPlace';
import { DeleteContactsDialog } from '../DeleteContactsDialog';
import { MoveToGroupPanel } from '../MoveToGroupPanel';
import { ContactColumnChooser } from './ContactColumnChooser';

/** Actions for the ticked contacts, or for the selected one if none is ticked. */
export function ContactsToolbar() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { ids } = useAppSelector(selectSortedContacts);
  const chosen = useAppSelector(selectChosenContacts);
  const state = useAppSelector(({ contacts }) => contacts);
  const { checkedContactsIds, place, showRightPanel: isPanelShown } = state;
  const isBasket = place.kind === 'basket';
  /** Ids of the contacts to move. The panel for choosing the group is open while this is defined. */
  const [moved, setMoved] = useState<readonly string[]>();
  // Contacts to delete for good, kept from the moment of the click. A later change of ticks or
  // selection does not alter what the dialog asks about.
  const [doomed, setDoomed] = useState<readonly ContactEntry[]>();

  const chosenIds = chosen.map(({ id }) => id);
  // One local contact among the chosen ones is enough to enable moving. The ids of all chosen
  // contacts are then passed on, whatever their type.
  const hasLocal = chosen.some(({ type }) => type === AddressBookType.local);
  const fromDirectory = chosen.some(({ type }) => type === AddressBookType.LDAP);
  // The length is tested first, so chosen[0] exists when isWritable reads it.
  const canEdit = chosen.length === 1 && isWritable(state, chosen[0]!);
  // A single LDAP contact among the chosen ones turns this off for all of them. With two local
  // contacts and one from LDAP, export, sending and deletion are disabled.
  const canSend = chosen.length > 0 && !fromDirectory;
  const hasAccount = useAppSelector((all) => selectChosenAccount(all) !== undefined);

  // In the basket, one chosen contact is enough. Elsewhere it must also be writable, which canEdit
  // includes.
  const open: MenuAction = {
    text: 'Открыть',
    icon: <ExternalLink size={18} />,
    disabled: isBasket ? chosen.length !== 1 : !canEdit,
    // The assertion holds because both branches of disabled require exactly one chosen contact.
    // Loosening them would let undefined through as an id.
    action: () => dispatch(openContact(chosenIds[0]!)),
  };
  // Offered everywhere but in the basket. Entries that concern mail pass through withMail, whose
  // result is spread into the list.
  const inLists: readonly MenuAction[] = [
    ...withMail({
      text: 'Написать',
      icon: <SquarePen size={18} />,
      disabled: !hasAccount || !chosen.some(({ email }) => email),
      // Enabled as soon as one chosen contact has an email, so the thunk can also receive contacts
      // without one.
      action: () => dispatch(writeToContacts(route, chosen)),
    }),
    {
      text: 'В группу',
      icon: <FolderInput size={18} />,
      disabled: !hasLocal,
      // Stores the ids instead of moving at once. The move is dispatched when a group is chosen in
      // the panel.
      action: () => setMoved(chosenIds),
    },
    {
      text: 'Редактировать',
      icon: <Pencil size={18} />,
      disabled: !canEdit,
      action: () => dispatch(editContact(chosenIds[0]!)),
    },
    {
      text: 'Поиск дубликатов',
      icon: <Users size={18} />,
      disabled: !canEdit,
      action: () => void dispatch(openDuplicates()),
    },
    {
      text: 'Экспортировать',
      icon: <Upload size={18} />,
      disabled: !canSend,
      action: () => void dispatch(exportContactsToVCard(chosenIds)),
    },
    ...withMail({
      text: 'Отправить контакт',
      icon: <Send size={18} />,
      disabled: !canSend,
      action: () => void dispatch(sendContactsAsAttachment(route, chosenIds)),
    }),
    {
      text: 'Удалить',
      icon: <Trash2 size={18} />,
      disabled: !canSend,
      // The last argument is the new basket state: true puts the contacts into the basket, and the
      // restore action below passes false. Nothing is asked first, unlike deletion for good.
      action: () => void dispatch(changeContactsBasketState(route, chosenIds, true)),
    },
  ];
  // Neither action here looks at the type of the contacts; one chosen contact is enough.
  const inBasket: readonly MenuAction[] = [
    {
      text: 'Удалить навсегда',
      icon: <Trash2 size={18} />,
      disabled: chosen.length === 0,
      action: () => setDoomed(chosen),
    },
    {
      text: 'Восстановить',
      icon: <RotateCcw size={18} />,
      disabled: chosen.length === 0,
      action: () => void dispatch(changeContactsBasketState(route, chosenIds, false)),
    },
  ];
  return (
    <Toolbar
      ticks={{
        count: checkedContactsIds.length,
        of: ids.length,
        // Ticking takes the ids of the whole sorted list and replaces the earlier ticks; unticking
        // leaves an empty array.
        onChange: (isTicked) => dispatch(contactsActions.setCheckedContactsIds(isTicked ? ids : [])),
      }}
      actions={[open, ...(isBasket ? inBasket : inLists)]}
    >
      {!isPanelShown && ids.length > 0 && <ContactColumnChooser />}
      <AppIconButton
        title="Просмотр"
        icon={<PanelRight />}
        isOn={isPanelShown}
        clickAction={() => dispatch(contactsActions.setShowRightPanel(!isPanelShown))}
      />
      <MoveToGroupPanel
        isOpen={moved !== undefined}
        close={() => setMoved(undefined)}
        choose={(groupId) => {
          // Closes the panel before the move starts. The next line can still read moved, because
          // setting state does not change the constant of the current render.
          setMoved(undefined);
          if (moved) void dispatch(moveContactsToGroup(route, moved, groupId));
        }}
      />
      <DeleteContactsDialog
        contacts={doomed}
        close={() => setDoomed(undefined)}
        onConfirm={(gone) => void dispatch(deleteContacts(gone))}
      />
    </Toolbar>
  );
}
