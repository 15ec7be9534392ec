/*
 * Shows the contact whose id is the key of the tab, with a toolbar that depends on whether the
 * contact is in the basket. Outside the basket it can be written to, sent or moved to the basket;
 * inside it can be sent, restored or deleted permanently. Moving and restoring act at once and
 * close the tab, while permanent deletion first goes through a confirmation dialog. If the store
 * has no contact for the key, a placeholder takes the place of the whole screen.
 */
import { RotateCcw, Send, SquarePen, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { AddressBookType } from '../../constants/addressBooks';
import { withMail } from '../../shared/withMail';
import { changeContactsBasketState, deleteContacts } from '../../store/contacts/changeContacts';
import { CONTACTS_ROUTE, selectContact } from '../../store/contacts/contactLists';
import type { ContactEntry } from '../../store/contacts/contactsState';
import { sendContactsAsAttachment, writeToContact } from '../../store/contacts/writeToContacts';
import { selectChosenAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { Stacked } from '../common/layout';
import { Toolbar } from '../common/actions/Toolbar';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { useTabKey, useTabRoute } from '../shell/tabPlace';
import { useCloseTab } from '../shell/useCloseTab';
import { ContactDetails } from './ContactDetails';
import { DeleteContactsDialog } from './DeleteContactsDialog';

/** Shows one contact in a tab of its own. */
export function ContactViewScreen() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const id = useTabKey();
  const contact = useAppSelector((state) => selectContact(state, id));
  const hasAccount = useAppSelector((state) => selectChosenAccount(state) !== undefined);
  // Holds the contacts awaiting confirmation; undefined keeps the dialog closed. It is a list
  // because the dialog takes several contacts, though this screen puts in just the one.
  const [doomed, setDoomed] = useState<readonly ContactEntry[]>();
  const close = useCloseTab();
  // This return must stay below all hooks, since React needs the same hooks in the same order on
  // each render, and the contact can vanish from the store while the tab is open.
  if (!contact) return <EmptyTabPlaceholder tab="contactInfo" />;

  // True puts the contact in the basket, false takes it out again.
  const move = (isInTheBasket: boolean): void => {
    // Errors are shown in the tab of all contacts, because this tab closes at once.
    void dispatch(changeContactsBasketState(CONTACTS_ROUTE, [id], isInTheBasket));
    close();
  };
  // The result is spread into both lists below, so sending is offered in and out of the basket. It
  // is disabled for LDAP contacts.
  const send = withMail({
    text: 'Отправить контакт',
    icon: <Send size={18} />,
    disabled: contact.type === AddressBookType.LDAP,
    action: () => void dispatch(sendContactsAsAttachment(route, [id])),
  });
  // Writing needs both a chosen account and an email address; without either, the entry is
  // disabled.
  const inLists = [
    ...withMail({
      text: 'Написать',
      icon: <SquarePen size={18} />,
      disabled: !hasAccount || !contact.email,
      action: () => dispatch(writeToContact(route, contact)),
    }),
    ...send,
    { text: 'Удалить', icon: <Trash2 size={18} />, action: () => move(true) },
  ];
  const inBasket = [
    ...send,
    { text: 'Удалить навсегда', icon: <Trash2 size={18} />, action: () => setDoomed([contact]) },
    { text: 'Восстановить', icon: <RotateCcw size={18} />, action: () => move(false) },
  ];
  return (
    <Stacked>
      <Toolbar actions={contact.isInTheBasket ? inBasket : inLists} />
      {/* Aligns the texts with the title of the page. */}
      <Stacked sx={{ bgcolor: 'background.paper', pl: '36px' }}>
        <ContactDetails contact={contact} />
      </Stacked>
      <DeleteContactsDialog
        contacts={doomed}
        close={() => setDoomed(undefined)}
        onConfirm={(ids) => {
          // The deletion is started but not awaited, so the tab closes without knowing its
          // outcome.
          void dispatch(deleteContacts(ids));
          close();
        }}
      />
    </Stacked>
  );
}
