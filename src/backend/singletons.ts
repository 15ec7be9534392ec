import type { CertStore } from './crypto/certStore/CertStore';
import type { DataBase } from './database';

/**
 * What a process has one of. The entry point opens them (`openStores`) and hands them to all other code through here:
 * no module opens anything by being loaded.
 */
export let dataBase: DataBase;
export let certStore: CertStore;
/** A program that ends before its data folder is open still answers web services. */
export let areStoresOpen = false;

export function setStores(opened: { readonly dataBase: DataBase; readonly certStore: CertStore }): void {
  ({ dataBase, certStore } = opened);
  areStoresOpen = true;
}
