/*
 * Renders the read-only properties of one address book kept on a server. The `book` passed in
 * supplies only its id and type; the server settings come from the contacts state, where the LDAP
 * directory or CardDAV account with the same id is looked up. The type then picks one of two
 * layouts, both built from titled sections of label and value rows.
 */
import { AddressBookType } from '../../../constants/addressBooks';
import type { AddressBook } from '../../../store/contacts/contactsState';
import { useAppSelector } from '../../../store/state';
import type { CardDavAccount, LdapProfile } from '../../../types/contacts';
import { Facts } from '../../common/panels/Facts';
import { PanelBody } from '../../common/layout';
import { PanelSection } from '../../common/panels/PanelSection';
import { CATALOG_UPDATES, SYNC_ORDERS, syncPeriodLabel } from './syncTexts';

const LABEL_WIDTH = 140;

/** Shows the settings of an address book on a server, without the password. */
export function RemoteBookView({ book }: { readonly book: AddressBook }) {
  const { ldapAdressBooks, cardDavAdressBooks } = useAppSelector(({ contacts }) => contacts);
  const isSame = ({ id }: { readonly id: number }): boolean => id === book.id;
  const directory = ldapAdressBooks.find(isSame);
  const account = cardDavAdressBooks.find(isSame);
  // Every type other than LDAP takes the CardDAV branch. If no record has the id of the book, the
  // panel body stays empty instead of failing.
  return (
    <PanelBody>
      {book.type === AddressBookType.LDAP
        ? directory && <LdapAddressBookView book={directory} />
        : account && <CardDavAccountView book={account} />}
    </PanelBody>
  );
}

/**
 * A port that is unset, empty or 0 is shown as 389, and the row for the search base is left out
 * when there is none. A missing `catalogAutoUpdate` is read as '0', and a value without a label
 * falls back to 'Никогда'; '30' gives 'Раз в 30 минут'.
 */
function LdapAddressBookView({ book }: { readonly book: LdapProfile }) {
  const { serverUrl, port, username, searchBase, waitingTime, resultsCount, searchFilter } = book;
  return (
    <>
      <PanelSection title="Сведения о сервере">
        <Facts
          labelWidth={LABEL_WIDTH}
          rows={[
            ['Имя сервера', serverUrl],
            ['Порт', port || '389'],
            ['Имя пользователя', username],
            ...(searchBase ? [['База поиска', searchBase] as const] : []),
          ]}
        />
      </PanelSection>
      <PanelSection title="Параметры сервера">
        <Facts
          labelWidth={LABEL_WIDTH}
          rows={[
            ['Время ожидания', `${waitingTime ?? ''} секунд`],
            ['Не возвращать более чем', `${resultsCount ?? ''} результатов`],
            ['Фильтр поиска', searchFilter],
          ]}
        />
      </PanelSection>
      <PanelSection title="Параметры синхронизации">
        <Facts
          labelWidth={LABEL_WIDTH}
          rows={[['Автообновление каталога', CATALOG_UPDATES[book.catalogAutoUpdate ?? '0'] ?? 'Никогда']]}
        />
      </PanelSection>
    </>
  );
}

/**
 * A `syncOrder` of null or undefined is looked up as 0. Periods outside the label table still get
 * a text from `syncPeriodLabel`: 120000 becomes 'Раз в 2 минут'.
 */
function CardDavAccountView({ book }: { readonly book: CardDavAccount }) {
  const { serverUrl, username, syncOrder, syncPeriod, copyHereNewLocalContacts } = book;
  return (
    <>
      <PanelSection title="Сведения о сервере">
        <Facts
          labelWidth={LABEL_WIDTH}
          rows={[
            ['Имя сервера', serverUrl],
            ['Имя пользователя', username],
          ]}
        />
      </PanelSection>
      <PanelSection title="Параметры синхронизации">
        <Facts
          labelWidth={LABEL_WIDTH}
          rows={[
            ['Направление синхронизации', SYNC_ORDERS[syncOrder ?? 0]],
            ['Частота синхронизации', syncPeriodLabel(syncPeriod)],
            [
              'Новые контакты',
              copyHereNewLocalContacts
                ? 'Сохранять новые контакты в учётную запись СardDav'
                : 'Не сохранять новые контакты в учётную запись СardDav',
            ],
          ]}
        />
      </PanelSection>
    </>
  );
}
