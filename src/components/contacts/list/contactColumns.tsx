/*
 * Turns the user's column settings into the columns that the table of contacts draws. Settings are
 * filtered and mapped in their own order, and each resulting column carries a function that picks
 * the text or element for one contact.
 */
import { EMPTY_PHONE } from '../../../constants/addressBooks';
import { longDate } from '../../../shared/text/dates';
import type { ContactColumn, ContactField } from '../../../store/contacts/columns';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { ListAvatar } from '../../common/icons/ListAvatar';
import { RowName } from '../../common/table/RowName';
import type { Column } from '../../common/table/column';

/** Column headings of the table. The titles in `ContactColumnChooser` are longer. */
const HEADINGS: Readonly<Record<ContactField, string>> = {
  name: 'Имя',
  email: 'Эл.почта',
  number: 'Моб.номер',
  cityNumber: 'Гор.номер',
  title: 'Должность',
  organization: 'Организация',
  organizationUnit: 'Отдел',
  birthday: 'Дата рождения',
  region: 'Регион',
  city: 'Город',
  address: 'Адрес',
  postIndex: 'Индекс',
};

/**
 * Missing and empty numbers and the EMPTY_PHONE placeholder all become undefined, so the cell
 * stays blank.
 */
const phone = (number: string | null | undefined): string | undefined =>
  number && number !== EMPTY_PHONE ? number : undefined;

/**
 * Fields without a case are read straight from the contact, so a new ContactField needs a case
 * only if its value must be formatted.
 */
function cell(field: ContactField, contact: ContactEntry) {
  switch (field) {
    case 'name':
      return <RowName icon={<ListAvatar contact={contact} />}>{contact.fullName}</RowName>;
    case 'number':
      return phone(contact.mobileNumber?.[0]?.value);
    case 'cityNumber':
      return phone(contact.cityNumber);
    case 'birthday':
      return longDate(contact.birthday);
    default:
      return contact[field];
  }
}

/**
 * The name column survives even when unchecked: with name and email unchecked and city checked,
 * the result is name and city.
 */
export const contactColumns = (settings: readonly ContactColumn[]): readonly Column<ContactEntry>[] =>
  settings
    .filter(({ name, checked }) => checked || name === 'name')
    .map(({ name, minWidth }) => ({
      id: name,
      title: HEADINGS[name],
      share: minWidth,
      minWidth,
      isQuiet: name !== 'name',
      cell: (contact) => cell(name, contact),
    }));
