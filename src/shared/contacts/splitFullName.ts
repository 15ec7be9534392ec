import type { LocalContact } from '../../types/contacts';

/** The father's name, by which Russian names tell their order: "Викторовна", "Кузьмич". */
const isPatronymic = (word = ''): boolean => /(ич|вна|чна)$/i.test(word);

/** Certificates and letters have names in one piece. What is no person's full name stays as it is. */
export function splitFullName(contact: Partial<LocalContact>): Partial<LocalContact> {
  const words = contact.name?.trim().split(/\s+/) ?? [];
  if (contact.middleName || words.length > 3) return contact;
  const [first, second, third] = words;
  // Of two words alone the second may be a surname: "Адам Мицкевич".
  if (isPatronymic(second) && Boolean(third) !== Boolean(contact.surname)) {
    return { ...contact, name: first, middleName: second, surname: third ?? contact.surname };
  }
  if (isPatronymic(third) && !contact.surname) {
    return { ...contact, surname: first, name: second, middleName: third };
  }
  return contact;
}
