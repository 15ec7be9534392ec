import type { CertStore } from './crypto/certStore/CertStore';
import type { DataBase } from './database';

/** Objects that each process has once. It opens them with `openStores` when it starts; loading a module opens nothing. */
export let dataBase: DataBase;
export let certStore: CertStore;
/**
 * False until `setStores` is called. Code that sends answers to web services must check this, because it also runs if the program
 * quits before the data folder is open.
 */
export let areStoresOpen = false;

export function setStores(opened: { readonly dataBase: DataBase; readonly certStore: CertStore }): void {
  ({ dataBase, certStore } = opened);
  areStoresOpen = true;
}
