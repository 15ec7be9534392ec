/*
 * Describes the fields of a CardDAV account and leaves drawing, checking and closing to the shared
 * form for server books. That form works with strings only, so this component turns the stored
 * account into strings at the start and the numeric settings back into numbers on saving. The
 * route tells whether an existing account is edited or a new one is added.
 */
import type { SyncOrder } from '../../../constants/addressBooks';
import { saveCardDavBook } from '../../../store/contacts/remoteBooks';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';
import { NAME_FIELD, PASSWORD_FIELD, required, USER_FIELD } from './bookFields';
import { type BookSections, RemoteBookForm } from './RemoteBookForm';
import { SYNC_ORDERS, SYNC_PERIODS } from './syncTexts';

/**
 * The fields that the user can edit; the remaining properties of the account are filled in on
 * saving.
 */
type Name =
  'name' | 'serverUrl' | 'username' | 'password' | 'syncOrder' | 'syncPeriod' | 'copyHereNewLocalContacts';

/**
 * Section titles serve as keys, and their order here is the order on the page.
 */
const SECTIONS: BookSections<Name> = {
  'Адресная книга': [NAME_FIELD],
  'Сведения о сервере': [
    {
      name: 'serverUrl',
      label: 'Адрес сервера',
      placeholder: 'carddav.example.ru',
      width: 640,
      errorOf: required('Введите имя сервера'),
    },
  ],
  'Вход в систему': [
    USER_FIELD,
    {
      ...PASSWORD_FIELD,
      hint: 'Для добавления адресной книги необходимо создать пароль приложения CardDAV в настройках почтового сервиса',
    },
  ],
  'Параметры синхронизации': [
    { name: 'syncOrder', label: 'Порядок синхронизации', choices: SYNC_ORDERS },
    {
      name: 'syncPeriod',
      label: 'Интервал обновления',
      hint: 'Частота синхронизации адресной книги с почтовым сервисом',
      choices: SYNC_PERIODS,
    },
    {
      name: 'copyHereNewLocalContacts',
      label: 'Сохранять новые контакты в учетную запись CardDAV',
      kind: 'tick',
    },
  ],
};

/** Settings of a new or existing CardDAV account. */
export function CardDavBookForm() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const key = useTabKey();
  // The tab's key counts as an account id only on the editing route. For a new account no book is
  // looked up, and the defaults below apply.
  const isEdited = route.startsWith('/editCardDavAdressBook');
  const book = useAppSelector(({ contacts }) =>
    isEdited ? contacts.cardDavAdressBooks.find(({ id }) => id === Number(key)) : undefined,
  );
  // The shared form reads these starting values once, when it mounts. A tick is "1" or "0", so a
  // stored 1 becomes "1" and a missing value becomes "0".
  return (
    <RemoteBookForm
      sections={SECTIONS}
      begun={{
        name: book?.name ?? '',
        serverUrl: book?.serverUrl ?? '',
        username: book?.username ?? '',
        password: book?.password ?? '',
        syncOrder: String(book?.syncOrder ?? 0),
        syncPeriod: String(book?.syncPeriod ?? 0),
        copyHereNewLocalContacts: String(book?.copyHereNewLocalContacts ?? 0),
      }}
      save={({ syncOrder, syncPeriod, copyHereNewLocalContacts, ...texts }) => {
        // Select and tick values come back as strings, so "1" for the tick is stored as 1. The
        // text fields pass through as the form returns them: trimmed, except for the password.
        // Time of update and failure mark start from 0 at each save, also for an existing account.
        const account = {
          ...texts,
          syncOrder: Number(syncOrder) as SyncOrder,
          syncPeriod: Number(syncPeriod),
          copyHereNewLocalContacts: Number(copyHereNewLocalContacts),
          lastUpdate: 0,
          syncFailed: 0,
        };
        // The id is undefined for a new account. The form closes its tab only if the result is
        // true.
        return dispatch(saveCardDavBook(account, book?.id));
      }}
    />
  );
}
