/** The sections in which the user finds the certificates of a store, by all names that stores are asked for by. */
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
