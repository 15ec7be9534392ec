import type { BestStore } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';

/**
 * Where the certificate that a web service has sent goes, when that store is asked for. No service gets one trusted as an
 * authority that is none; nothing stands for refusal.
 */
export function storeForService(
  asked: string,
  best: BestStore,
  { category }: Pick<PkiItem, 'category'>,
): BestStore | undefined {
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
