import type { Content } from '../cms/content';
import type { SignedData } from '../cms/signedData';
import type { SignMessage, StampOrderMessage } from '../threads/threadFunctions';
import type { CertificateData } from '../x509/certificate';
import { checkChain } from './chainCheck';
import { provider } from './provider';

/** What the caller decides about stamps. */
export type StampWishes = Omit<StampOrderMessage, 'providerFolder'>;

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

/** Adds all that a signature needs from the provider: the key, the chain for the file, and where to find the evidence. */
export function prepareSigning({ certificate, stamps, ...order }: SigningOrder): SignMessage {
  // Whoever receives the file has the root already, or has no reason to trust the one in the file.
  const { links } = checkChain({ certificate });
  const chain = links
    .map((link) => link.certificate)
    .filter((link) => link !== certificate && !link.isSelfSigned);
  return {
    ...order,
    certificate: certificate.der,
    chain: chain.map(({ der }) => der),
    stamps: stamps && { ...stamps, providerFolder: provider().settings.folder },
    pkcs8: openKeyOf(certificate),
  };
}
