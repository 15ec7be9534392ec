import type { LocalContact } from '../../types/contacts';

/**
 * Recognises a patronymic, such as "Викторовна" or "Кузьмич". It follows the given name, so its position shows whether the
 * surname comes first or last.
 */
const isPatronymic = (word = ''): boolean => /(ич|вна|чна)$/i.test(word);

/** Splits the full name of a person, because certificates and letters have it in one piece. Other names stay unchanged. */
export function splitFullName(contact: Partial<LocalContact>): Partial<LocalContact> {
  const words = contact.name?.trim().split(/\s+/) ?? [];
  if (contact.middleName || words.length > 3) return contact;
  const [first, second, third] = words;
  // "Анна Викторовна" is split only if the surname is known, because the second word may be a surname such as "Мицкевич". A
  // third word is the surname.
  if (isPatronymic(second) && Boolean(third) !== Boolean(contact.surname)) {
    return { ...contact, name: first, middleName: second, surname: third ?? contact.surname };
  }
  if (isPatronymic(third) && !contact.surname) {
    return { ...contact, surname: first, name: second, middleName: third };
  }
  return contact;
}
