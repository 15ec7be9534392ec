/*
 * Finds the section heading for a tab by reducing its route to a family and returning the first
 * section whose list holds that family.
 */
import { routeFamily } from '../../../store/user/routes';

/**
 * Keys are the names handed back to the caller. Values must equal what `routeFamily` returns,
 * since the match is exact, and a family listed twice would go to the earlier section.
 */
const SERVICES: Readonly<Record<string, readonly string[]>> = {
  Почта: ['mail', 'message', 'messageDraft', 'viewMessage', 'addMailAccount', 'editMailAccount'],
  Контакты: [
    'contacts',
    'newContact',
    'editContact',
    'viewContact',
    'searchDuplicates',
    'addLdapAdressBook',
    'addCardDavAdressBook',
    'editLdapAdressBook',
    'editCardDavAdressBook',
  ],
  Сертификаты: [
    'settings',
    'containers',
    'certificateRequest',
    'APIImportCertificate',
    'APIExportCertificate',
    'APICertificateInformation',
  ],
  Документы: [
    'documents',
    'signProfileSettings',
    'processFileTab',
    'processResult',
    'reverseProcessTab',
    'reverseProcessResult',
  ],
};

/** The section that a tab belongs to; none for the journal and the settings. */
export const getServiceNameByRoute = (route: string): string | undefined =>
  Object.keys(SERVICES).find((name) => SERVICES[name]?.includes(routeFamily(route)));
