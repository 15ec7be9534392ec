/**
 * Names of the sections in which the window shows the certificates of a store. Web services use all of these store names, so
 * several names stand for the same section.
 */
const NAMES: Readonly<Record<string, string>> = {
  MY: 'Личные',
  MyAll: 'Личные',
  AddressBook: 'Других пользователей',
  ROOT: 'Удостоверяющие центры',
  CA: 'Удостоверяющие центры',
  CaAndRoot: 'Удостоверяющие центры',
};

export const nameOfStore = (store: string): string | undefined =>
  Object.hasOwn(NAMES, store) ? NAMES[store] : undefined;
