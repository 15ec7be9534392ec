import { Building2, Contact, FileClock, IdCard, KeyRound, Landmark, ListX } from 'lucide-react';

/** Icons by certificate store, and for CRLs, requests and keys. */
export const CERTIFICATE_ICONS = {
  MY: IdCard,
  AddressBook: Contact,
  ROOT: Landmark,
  CA: Building2,
  CRL: ListX,
  Request: FileClock,
  KEYS: KeyRound,
};
