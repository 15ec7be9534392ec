/*
 * Describes the fields of an LDAP directory for the shared form for server books, and converts
 * between the stored profile and the form's values. The one real difference between them is the
 * search filter: the form splits it into a choice of default or other and a text, and saving joins
 * the two again. The route tells whether an existing directory is edited or a new one is added.
 */
import { LDAP_DEFAULT_FILTER } from '../../../constants/addressBooks';
import { saveLdapBook } from '../../../store/contacts/remoteBooks';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { LdapProfile } from '../../../types/contacts';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';
import { NAME_FIELD, PASSWORD_FIELD, required, USER_FIELD, wholeNumber } from './bookFields';
import { type BookSections, RemoteBookForm } from './RemoteBookForm';
import { CATALOG_UPDATES } from './syncTexts';

/**
 * The filter mode exists in the form alone and is removed before saving; the id and the two sync
 * properties are no input fields.
 */
type Name = Exclude<keyof LdapProfile, 'id' | 'lastUpdate' | 'syncFailed'> | 'filterMode';

/**
 * The number fields are checked as whole numbers within the given limits, here a port from 1 to
 * 65535, but their values remain strings.
 */
const SECTIONS: BookSections<Name> = {
  'Адресная книга': [NAME_FIELD],
  'Сведения о сервере': [
    {
      name: 'serverUrl',
      label: 'Имя сервера',
      placeholder: 'ldap.example.ru',
      width: 480,
      errorOf: required('Введите имя сервера'),
    },
    {
      name: 'port',
      label: 'Порт',
      placeholder: '389',
      width: 120,
      errorOf: wholeNumber(1, 65535, 'Недопустимый порт'),
    },
  ],
  'Вход в систему': [USER_FIELD, PASSWORD_FIELD],
  'Параметры сервера': [
    {
      name: 'waitingTime',
      label: 'Время ожидания',
      unit: 'секунд',
      errorOf: wholeNumber(0, 9999, 'Недопустимое значение'),
    },
    {
      name: 'resultsCount',
      label: 'Не возвращать более чем',
      unit: 'результатов',
      errorOf: wholeNumber(0, 9_999_999_999, 'Недопустимое значение'),
    },
    {
      name: 'filterMode',
      label: 'Фильтр поиска',
      kind: 'radio',
      width: 640,
      choices: { default: 'По умолчанию', other: 'Другая' },
    },
    {
      name: 'searchFilter',
      label: 'Условие фильтра',
      placeholder: LDAP_DEFAULT_FILTER,
      width: 640,
      // The shared form checks only the fields it shows, so the empty filter text does not block
      // saving while the default is chosen.
      isShown: ({ filterMode }) => filterMode === 'other',
      errorOf: required('Введите фильтр', 255),
    },
    { name: 'searchBase', label: 'База поиска', width: 640 },
  ],
  'Параметры синхронизации': [
    { name: 'catalogAutoUpdate', label: 'Автообновление каталога', choices: CATALOG_UPDATES },
  ],
};

/**
 * Starting values for a new directory, as strings because the form accepts nothing else.
 */
const NEW = { waitingTime: '60', resultsCount: '100', catalogAutoUpdate: '0' };

/** Settings of a new or existing LDAP directory. */
export function LdapAddressBookEditor() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const key = useTabKey();
  // Only on the editing route is the tab's key read as the id of a directory.
  const isEdited = route.startsWith('/editLdapAdressBook');
  const book = useAppSelector(({ contacts }) =>
    isEdited ? contacts.ldapAdressBooks.find(({ id }) => id === Number(key)) : undefined,
  );
  // Partial, because the defaults for a new directory cover just three fields; the others begin as
  // empty strings.
  const known: Partial<LdapProfile> = book ?? NEW;
  // A missing or empty filter counts as the default, like one equal to the constant. The text
  // field then starts empty and shows the default as its placeholder.
  const isDefault = !known.searchFilter || known.searchFilter === LDAP_DEFAULT_FILTER;
  const text = (name: Exclude<Name, 'filterMode'>): string => known[name] ?? '';
  return (
    <RemoteBookForm
      sections={SECTIONS}
      begun={{
        name: text('name'),
        serverUrl: text('serverUrl'),
        port: text('port'),
        username: text('username'),
        password: text('password'),
        waitingTime: text('waitingTime'),
        resultsCount: text('resultsCount'),
        searchBase: text('searchBase'),
        catalogAutoUpdate: known.catalogAutoUpdate || '0',
        filterMode: isDefault ? 'default' : 'other',
        searchFilter: isDefault ? '' : text('searchFilter'),
      }}
      save={({ filterMode, ...values }) => {
        // The reverse of the split above: the default mode stores the constant itself, whatever
        // was typed before switching back, and the other mode stores the typed text, which the
        // form has checked to be present.
        const searchFilter = filterMode === 'default' ? LDAP_DEFAULT_FILTER : values.searchFilter;
        // Without an existing book the id is undefined, which marks the profile as new. Unlike the
        // CardDAV settings, the values are passed on as strings, such as "60" for the waiting
        // time.
        return dispatch(saveLdapBook({ ...values, searchFilter, id: book?.id }));
      }}
    />
  );
}
