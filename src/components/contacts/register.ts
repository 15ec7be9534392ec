/*
 * Describes the contacts area to the shell as one Area object: placeholders for empty tabs, plus a
 * service name with the routes that belong to it. The opener for a new contact is built once and
 * serves as the action of the empty list.
 */
import { IdCard, MousePointerClick, Users } from 'lucide-react';
import { userActions } from '../../store/user/userSlice';
import type { Area } from '../shell/area';
import { openEditor } from '../shell/openEditor';

const newContact = openEditor({
  label: 'Новый контакт',
  word: '/newContact/',
  counter: 'newContactIndex',
  countOn: userActions.setNewContactIndex,
});

const contacts: Area = {
  placeholders: {
    contacts: { icon: Users, text: 'Здесь пока нет контактов', action: newContact },
    contactInfo: { icon: MousePointerClick, text: 'Выберите контакт, чтобы увидеть его данные' },
    contactCertificates: { icon: IdCard, text: 'У контакта нет сертификатов', needsProvider: true },
  },
  service: {
    name: 'Контакты',
    routes: [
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
  },
};

export default contacts;
