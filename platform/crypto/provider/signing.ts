import type { Content } from '../cms/content';
import type { SignedData } from '../cms/signedData';
import type { SignMessage, StampOrderMessage } from '../threads/threadFunctions';
import type { CertificateData } from '../x509/certificate';
import { checkChain } from './chainCheck';
import { provider } from './provider';

/** What the caller decides about stamps; the provider adds the certificates and lists. */
export type StampWishes = Omit<
  StampOrderMessage,
  'intermediates' | 'roots' | 'revocationLists' | 'listFolder'
>;

export interface SigningOrder {
  readonly signedData?: SignedData;
  readonly content?: Content;
  readonly detached: boolean;
  readonly withoutAttributes: boolean;
  readonly certificate: CertificateData;
  readonly stamps?: StampWishes;
}

/** The opened private key of a certificate; the caller clears the bytes after use. */
function openKeyOf(certificate: CertificateData): Uint8Array {
  const { containers } = provider();
  const container = containers.ofPublicKey(certificate.spki);
  if (!container) {
    throw new Error(`Нет закрытого ключа сертификата «${certificate.subjectFriendlyName}»`);
  }
  return containers.openKey(container);
}

/** Adds all that a signature needs from the provider: the key, the chain for the file, the data for evidence. */
export function prepareSigning({ certificate, stamps, ...order }: SigningOrder): SignMessage {
  const { stores, revocationData } = provider();
  const roots = stores.certificates('ROOT');
  const intermediates = [...stores.certificates('CA'), ...roots];
  // Whoever receives the file has the root already, or has no reason to trust the one in the file.
  const { links } = checkChain({ certificate });
  const chain = links
    .map((link) => link.certificate)
    .filter((link) => link !== certificate && !link.isSelfSigned);
  // An OCSP service may not have heard of it yet.
  const accusing = links[0]?.faults.includes('revoked') ? revocationData.lists : [];
  const ders = (list: readonly { readonly der: Uint8Array }[]) => list.map(({ der }) => der);
  return {
    ...order,
    certificate: certificate.der,
    chain: ders(chain),
    stamps: stamps && {
      ...stamps,
      roots: ders(roots),
      intermediates: ders(intermediates),
      revocationLists: ders([...stores.revocationLists(), ...accusing]),
      listFolder: revocationData.listFolder,
    },
    pkcs8: openKeyOf(certificate),
  };
}
