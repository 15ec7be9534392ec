import type { CertificateStoreName } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';

/**
 * Returns the store for a certificate that a web service wants to import, or undefined to refuse it. Only CA certificates get
 * into the CA stores, or else a service could make any certificate a trusted CA.
 */
export function storeForService(
  asked: string,
  best: CertificateStoreName,
  { category }: Pick<PkiItem, 'category'>,
): CertificateStoreName | undefined {
  const isAuthority = category === 'ROOT' || category === 'CA';
  switch (asked) {
    case 'MY':
    case 'MyAll':
      return 'MY';
    case 'AddressBook':
      return 'AddressBook';
    case 'CA':
      return isAuthority ? 'CA' : undefined;
    case 'ROOT':
    case 'CaAndRoot':
      return isAuthority ? category : undefined;
    default:
      return best;
  }
}
