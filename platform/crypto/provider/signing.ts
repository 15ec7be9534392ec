import type { Content } from '../cms/content';
import type { SignedData } from '../cms/signedData';
import type { SignMessage, StampOrderMessage } from '../threads/threadFunctions';
import type { CertificateData } from '../x509/certificate';
import { checkChain } from './chainCheck';
import { provider } from './provider';

export type CallerTimestampOptions = Omit<StampOrderMessage, 'providerFolder'>;

export interface SigningOrder {
  readonly signedData?: SignedData;
  readonly content?: Content;
  readonly detached: boolean;
  readonly withoutAttributes: boolean;
  readonly certificate: CertificateData;
  readonly stamps?: CallerTimestampOptions;
}

/** Returns the unsealed private key (PKCS#8) of a certificate. The caller must zero the bytes after use. */
function openKeyOf(certificate: CertificateData): Uint8Array {
  const { containers } = provider();
  const container = containers.ofPublicKey(certificate.spki);
  if (!container) {
    throw new Error(`Нет закрытого ключа сертификата «${certificate.subjectFriendlyName}»`);
  }
  return containers.openKey(container);
}

/**
 * Adds what the signing thread needs from the provider: the private key, the issuers' certificates and the provider's
 * folder.
 */
export function prepareSigning({ certificate, stamps, ...order }: SigningOrder): SignMessage {
  // Leave out the root: a recipient either has it or has no reason to trust the copy in the file.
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
