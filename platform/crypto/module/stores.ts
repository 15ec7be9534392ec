export { PkiStore, StoreProvider, type StoreFilter, type StoreItem } from './pkiStore';
