/*
 * Edits a contact draft, which the store keeps under the key of the tab. Certificates and the
 * group are changed directly in the draft, while the text fields live in local form state until
 * they are saved. That state is compared with a baseline to detect unsaved changes, and it is
 * merged with the stored contact if that changes during editing. Saving trims and checks the form,
 * then hands over both the whole contact and the changes against the baseline; the tab closes only
 * if this succeeds.
 */
import { styled } from '@mui/material/styles';
import { CirclePlus, FolderInput } from 'lucide-react';
import { useId, useState } from 'react';
import { AddressBookType } from '../../../constants/addressBooks';
import { contactType } from '../../../shared/contacts/contactIds';
import { haveSameJson } from '../../../shared/haveSameJson';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { addCertificateFromFile } from '../../../store/contacts/addCertificateFromFile';
import { contactsActions } from '../../../store/contacts/contactsSlice';
import { saveEditedContact } from '../../../store/contacts/saveContact';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { FormPage } from '../../common/fields/FormPage';
import { Stacked } from '../../common/layout';
import { PageTabs } from '../../common/panels/PageTabs';
import { TabPanel } from '../../common/panels/TabPanel';
import { Toolbar } from '../../common/actions/Toolbar';
import { useSavedForm } from '../../common/fields/useSavedForm';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';
import { useCloseTab } from '../../shell/useCloseTab';
import { useUnsavedChanges } from '../../shell/useUnsavedChanges';
import { MoveToGroupPanel } from '../MoveToGroupPanel';
import { ContactFields } from './ContactFields';
import {
  changesOf,
  type ContactForm,
  contactOf,
  remainingErrors,
  type FormErrors,
  formErrors,
  formOf,
  mergeForms,
  nameErrors,
  trimmed,
} from './contactForm';
import { DraftCertificates } from './DraftCertificates';

/** Indexes of the two pages. */
const DATA = 0;
/**
 * Also the page to which both ways of adding a certificate switch, so that the result is in view.
 */
const CERTIFICATES = 1;

const Page = styled('div')(({ theme: { look, palette } }) => ({
  flex: 1,
  minHeight: 0,
  display: 'flex',
  flexDirection: 'column',
  backgroundColor: palette.background.paper,
  '& form': { borderTop: 0, '& section': { paddingBlock: 12 } },
  '& > .certificates': { flex: 1, minHeight: 0, overflowY: 'auto' },
  '& > .certificates > article': {
    maxWidth: 640,
    margin: `${look.size.panelPadding}px ${look.size.panelPadding}px 0 ${look.size.textStart}px`,
  },
}));

/** Form for the data and certificates of a new or existing contact. */
export function ContactEditorScreen() {
  const key = useTabKey();
  const isOpen = useAppSelector(({ contacts }) => contacts.drafts[key] !== undefined);
  // A closed tab may be rendered once more after its draft is deleted.
  return isOpen && <ContactEditor />;
}

function ContactEditor() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const key = useTabKey();
  // The draft is certain to exist here because `ContactEditorScreen` renders this component only
  // when it does.
  const { contact, certificates, groupId, accountId } = useAppSelector(
    ({ contacts }) => contacts.drafts[key]!,
  );
  // A new contact has no id to derive the type from, so the account it is being created in
  // decides.
  const isInAccount =
    contact.id === undefined ? accountId !== undefined : contactType(contact.id) === AddressBookType.cardDav;
  // The contact that the form was last matched with; a different object in the draft triggers the
  // merge below.
  const [source, setSource] = useState(contact);
  // The baseline: the form as the stored contact would fill it. `values` starts as the same
  // object, so a form just opened has no changes.
  const [begun, setBegun] = useState(() => formOf(contact));
  const [values, setValues] = useState(begun);
  const [errors, setErrors] = useState<FormErrors>({});
  // The baseline for the two parts that are edited in the draft and not in the form.
  const [given, setGiven] = useState({ certificates, groupId });
  if (source !== contact) {
    // The contact was changed elsewhere, for instance by a sync: merge the changes into the form.
    const now = formOf(contact);
    // Needs all three versions: what the user has now, what both sides started from, and what the
    // store holds now. The notes it returns are shown along with the field errors.
    const joined = mergeForms(values, begun, now);
    // State is set during rendering, which makes React render again at once. Without this line the
    // condition would stay true and the rendering would never settle.
    setSource(contact);
    // If the certificates chosen here have just been stored, they no longer count as an unsaved change.
    if (haveSameJson(certificates, contact.certificates ?? [])) setGiven({ ...given, certificates });
    // With the new baseline, values that came from the store do not count as edits by the user,
    // and later changes are computed against the current contact.
    setBegun(now);
    setValues(joined.values);
    setErrors({ ...errors, ...joined.notes });
  }
  // The form is compared by content, but the certificates by reference, so a new array counts as a
  // change even if its entries are equal.
  useUnsavedChanges(
    !haveSameJson(values, begun) || certificates !== given.certificates || groupId !== given.groupId,
  );
  const row = useId();
  const [page, setPage] = useState(DATA);
  const [isMoving, setIsMoving] = useState(false);

  const close = useCloseTab();

  // Builds on the `values` of the current render, so fields that change together must be passed in
  // one call; a second call in the same render would drop the first. The names of the changed
  // fields decide which errors remain.
  function change(changes: Partial<ContactForm>): void {
    setValues({ ...values, ...changes });
    setErrors(remainingErrors(errors, Object.keys(changes)));
  }

  const { isSaving, form, button } = useSavedForm({
    check: () => {
      // The names are checked only here and not on blur, so a half-filled form does not complain
      // about them while the user is still moving between fields.
      const whole = trimmed(values);
      const found = { ...formErrors(whole, begun), ...nameErrors(whole) };
      setErrors(found);
      if (Object.keys(found).length === 0) {
        return { whole: contactOf(whole), changes: changesOf(whole, begun) };
      }
      // The buttons are available on the certificates page too, so the page with the faulty fields
      // is brought to the front.
      setPage(DATA);
      return undefined;
    },
    save: async (written) => {
      // After a failed save the tab stays open and keeps the input.
      if (await dispatch(saveEditedContact(route, written))) close();
    },
  });

  // The picker does not return a result here. It gets the tab key within `typeOperation`, and the
  // certificates ticked there are written to the draft with that key by the `newContact` entry of
  // `certificateOwners`.
  const chooseCertificates = (): void => {
    setPage(CERTIFICATES);
    dispatch(
      userActions.changeSortParams({
        index: route,
        data: { sortBy: 'subjectFriendlyName', sortDirection: 'ASC' },
      }),
    );
    dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        show: true,
        title: 'Сертификат подписи',
        typeCertificates: ['MY', 'AddressBook'],
        typeOperation: `newContact/${key}`,
        addCert: certificates,
      }),
    );
  };
  return (
    <>
      <Toolbar
        actions={[
          {
            text: 'Добавить сертификат',
            icon: <CirclePlus size={18} />,
            disabled: isSaving,
            entries: [
              {
                text: 'Из файла',
                action: () => {
                  setPage(CERTIFICATES);
                  void dispatch(addCertificateFromFile(route));
                },
              },
              { text: 'Из раздела Сертификаты', action: chooseCertificates },
            ],
          },
          {
            text: 'В группу',
            icon: <FolderInput size={18} />,
            // CardDAV accounts have no groups.
            disabled: isInAccount || isSaving,
            action: () => setIsMoving(true),
          },
        ]}
      />
      <Page inert={isSaving}>
        <PageTabs
          {...{ row }}
          label="Контакт"
          titles={['Данные контакта', 'Сертификат']}
          value={page}
          onChange={setPage}
          isOfScreen
        />
        <TabPanel as={Stacked} {...{ row }} index={DATA} value={page} isKept>
          <FormPage
            {...form}
            onBlur={() => {
              // React's blur event bubbles, so this runs when any field in the form loses focus.
              // New errors are laid over the existing ones, so name errors from an earlier attempt
              // to save stay visible.
              const whole = trimmed(values);
              setValues(whole);
              setErrors({ ...errors, ...formErrors(whole, begun) });
            }}
          >
            <ContactFields {...{ values, errors, change }} isNew={contact.id === undefined} />
          </FormPage>
        </TabPanel>
        <TabPanel className="certificates" {...{ row }} index={CERTIFICATES} value={page}>
          <DraftCertificates />
        </TabPanel>
      </Page>
      <DialogButtonRow cancelAction={close} {...button} />
      <MoveToGroupPanel
        isOpen={isMoving}
        close={() => setIsMoving(false)}
        chosenGroup={groupId}
        choose={(chosen) => {
          // A click on the current group removes the contact from it.
          const next = chosen === groupId ? 0 : chosen;
          // Group 0 stands for no group: with group 7 chosen, a click on 7 stores 0 and a click on
          // 9 stores 9.
          dispatch(contactsActions.changeContactDraft({ index: key, groupId: next }));
          setIsMoving(false);
        }}
      />
    </>
  );
}
