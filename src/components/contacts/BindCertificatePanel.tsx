/*
 * Lets the user pick a contact for a certificate and binds the two. The certificate in the
 * contacts slice opens the panel, and clearing it closes the panel. A click on a contact first
 * looks for a contact that already holds the certificate, then checks its status, and either binds
 * at once or opens one of two dialogs. Only the dialog about an invalid certificate can still lead
 * to binding. Looking at a contact's details is separate state and chooses nothing.
 */
import Box from '@mui/material/Box';
import { useState } from 'react';
import { withFullStop } from '../../shared/text/withFullStop';
import { bindCertificate, findContactWithCertificate } from '../../store/contacts/certificateContacts';
import { selectRecipientCandidates } from '../../store/contacts/contactLists';
import { contactsActions } from '../../store/contacts/contactsSlice';
import type { ContactEntry } from '../../store/contacts/contactsState';
import { nameOf } from '../../store/mail/drafts/peopleByAddress';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { notValidWord } from '../certificateViews/verdictOf';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { SearchField } from '../common/fields/SearchField';
import { useLastDefined } from '../common/dialogs/useLastDefined';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../shell/tabPlace';
import { TopBarDrawer } from '../shell/topBar/TopBarDrawer';
import { ContactDetailsPanel } from './tree/ContactDetailsPanel';
import { ContactGroupTree } from './tree/ContactGroupTree';

/** Adds a certificate to a local contact that the user chooses. */
export function BindCertificatePanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const certificate = useAppSelector(({ contacts }) => contacts.boundCertificate);
  // Used for the texts and for binding, while `certificate` alone decides whether the panel is
  // open. The assertions `bound!` below rely on the handlers running only after a certificate has
  // been set.
  const bound = useLastDefined(certificate);
  const contacts = useAppSelector(selectRecipientCandidates);
  const [searchString, setSearchString] = useState('');
  // The contact whose details cover the tree. It is independent of `chosen`, which the dialogs
  // name.
  const [shown, setShown] = useState<ContactEntry>();
  // Which dialog is open, if any. A single value means that the two can never be open together.
  const [question, setQuestion] = useState<'taken' | 'invalid'>();
  const [chosen, setChosen] = useState<ContactEntry>();

  // Resets the search and the details as well, because the component keeps its state while the
  // drawer is closed and would show them again for the next certificate.
  const close = (): void => {
    setSearchString('');
    setShown(undefined);
    dispatch(contactsActions.setBoundCertificate(undefined));
  };
  // Starts the binding and closes the panel without waiting for the result.
  const bind = (contact: ContactEntry): void => {
    void dispatch(bindCertificate(route, contact, bound!));
    close();
  };
  // The order matters: a certificate that already has a holder is reported as taken even if it is
  // also invalid, and that dialog offers no way to bind it. Only `status === false` asks for
  // confirmation, so a certificate whose status is undefined is bound at once.
  const choose = (contact: ContactEntry): void => {
    const holder = dispatch(findContactWithCertificate(bound!, searchString));
    // The dialogs read this contact. If the user clicks contact B but A holds the certificate, A
    // is stored, so the message names the holder and not the clicked contact. Without a holder it
    // is B, which the confirmation then binds.
    setChosen(holder ?? contact);
    if (holder) setQuestion('taken');
    else if (bound!.status === false) setQuestion('invalid');
    else bind(contact);
  };
  const name = bound?.subjectFriendlyName ?? '';
  // In lower case because it stands in the middle of a sentence, in the title as well as in the
  // message. It stays undefined until there is a certificate, when neither dialog is open.
  const notValid = bound && notValidWord(bound).toLowerCase();
  return (
    <TopBarDrawer isOpen={certificate !== undefined} close={close} title="Выберите контакт" width={640}>
      <Box sx={{ flexShrink: 0, px: 3, pb: 2 }}>
        <SearchField autoFocus value={searchString} onChange={setSearchString} />
      </Box>
      <ContactGroupTree
        contacts={contacts}
        searchString={searchString}
        onContact={choose}
        onDetails={setShown}
        empty={<EmptyTabPlaceholder tab="chooseContacts" rightPanel isFiltered />}
      />
      {shown && <ContactDetailsPanel contact={shown} back={() => setShown(undefined)} close={close} />}
      <ConfirmDialog
        showDialog={question === 'taken'}
        closeDialog={() => setQuestion(undefined)}
        title="Сертификат уже привязан"
        messages={[`Сертификат ${name} уже привязан к контакту ${chosen && nameOf(chosen)}`]}
        successText="Назад"
      />
      <ConfirmDialog
        showDialog={question === 'invalid'}
        closeDialog={() => setQuestion(undefined)}
        title={`Сертификат ${notValid}`}
        messages={[
          `Сертификат ${name} ${notValid}. Добавить его к контакту ${chosen && nameOf(chosen)}?`,
          ...(bound?.reason ? [withFullStop(bound.reason)] : []),
        ]}
        successText="Добавить"
        successAction={() => bind(chosen!)}
        failureText="Назад"
        failureAction={() => {}}
      />
    </TopBarDrawer>
  );
}
