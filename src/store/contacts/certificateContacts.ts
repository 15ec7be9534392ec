import { SECTION } from '../../constants/sections';
import { isSameCertificate } from '../../shared/certificates/certificateLists';
import { contactFromCertificate } from '../../shared/contacts/contactFromCertificate';
import { timestampOf } from '../../shared/text/timestampOf';
import { uuidv4 } from '../../shared/uuidv4';
import { splitFullName } from '../../shared/contacts/splitFullName';
import type { ErrorMsg } from '../../types/errors';
import type { PkiItem } from '../../types/pkiItem';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { notifySuccess } from '../user/notifySuccess';
import { withFailureNotice } from '../user/withFailureNotice';
import { selectRecipientCandidates } from './contactLists';
import { contactsActions } from './contactsSlice';
import type { ContactEntry } from './contactsState';
import { openNewContactTab } from './contactTabs';
import { saveLocalContact } from './saveContact';
import { contactsInTree } from './treeRows';

/**
 * Creates contacts for the owners of certificates. A single one opens in the form for a new contact. For several, the import
 * dialog asks for the address book.
 */
export const createContactsFromCertificates =
  (certificates: readonly PkiItem[], parentRoute: string): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const [first, ...others] = certificates;
    if (!first) return;
    if (others.length === 0) {
      dispatch(openNewContactTab({ contact: contactFromCertificate(first), certificates, parentRoute }));
      return;
    }
    const contacts = certificates.map((certificate) => {
      const contact = splitFullName(contactFromCertificate(certificate));
      return { ...contact, UID: contact.UID ?? uuidv4(), certificates: [certificate] };
    });
    await dispatch(
      withFailureNotice(parentRoute, async () => {
        const path = await requestMain('exportvCard', { contacts, createTmpFile: true });
        if (!path) throw [NO_FILE()];
        dispatch(contactsActions.setImportedFile({ path }));
      }),
    );
  };

const NO_FILE = (): ErrorMsg => ({
  title: 'Ошибка сохранения контактов во временный файл',
  text: 'Временный файл с новыми контактами не был создан.',
  service: SECTION.contacts,
  operation: 'Создение контактов из сертификатов',
  timestamp: timestampOf(),
});

const CONTACT_GONE = (): ErrorMsg => ({
  title: 'Не удалось добавить сертификат',
  text: 'Контакт уже удалён.',
  service: SECTION.contacts,
  operation: 'Сохранение в базу данных',
  timestamp: timestampOf(),
});

/** Returns the contact that already has the certificate. Searches only among the contacts that match `searchString`. */
export const findContactWithCertificate =
  (certificate: PkiItem, searchString: string): AppThunk<ContactEntry | undefined> =>
  (_, getState) => {
    const contacts = selectRecipientCandidates(getState());
    const shown = searchString.trim()
      ? contactsInTree(getState().contacts, { contacts, searchString })
      : contacts;
    return shown.find(({ certificates }) => certificates?.some((one) => isSameCertificate(one, certificate)));
  };

/** Adds the certificate to those of a contact. */
export const bindCertificate =
  (
    route: string,
    { id, certificates, fullName }: ContactEntry,
    certificate: PkiItem,
  ): AppThunk<Promise<void>> =>
  async (dispatch) => {
    // `reason` explains the current verdict and is never stored.
    const { reason: _, ...bound } = certificate;
    await dispatch(
      withFailureNotice(route, async () => {
        const saved = await dispatch(
          saveLocalContact({ id, certificates: [...(certificates ?? []), bound] }),
        );
        if (!saved) throw [CONTACT_GONE()];
        const title = `Сертификат «${bound.subjectFriendlyName ?? ''}» привязан к контакту «${fullName}»`;
        dispatch(notifySuccess(route, { title, operation: 'Сохранение сертификата' }));
      }),
    );
  };
