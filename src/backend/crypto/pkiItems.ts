import { DataFormat, pki, type ChainPurpose, type ChainResult } from '../../../platform/crypto';
import type { PkiItem, StoreCategory } from '../../types/pkiItem';
import { asErrorMsg } from '../failure';
import { chainVerdict, type Verdict } from './chainVerdict';
import { verifyCertChainPromise } from './OstrelCryptoAPI/chains';
import { expectProvider } from './provider';

/** Returns the store for a certificate without a private key. */
export const categoryOf = ({
  isCA,
  isSelfSigned,
}: pki.Certificate): Exclude<StoreCategory, 'MY' | 'Request'> =>
  !isCA ? 'AddressBook' : isSelfSigned ? 'ROOT' : 'CA';

/** Returns a record that contains the whole certificate (`x509`), so it can be used without the store. */
export function describeCertificate(certificate: pki.Certificate, verdict?: Verdict): PkiItem {
  const category = categoryOf(certificate);
  return {
    hash: certificate.thumbprint,
    issuerFriendlyName: certificate.issuerFriendlyName,
    key: '',
    notAfter: certificate.notAfter,
    notBefore: certificate.notBefore,
    organizationName: certificate.organizationName,
    provider: 'CRYPTOPRO',
    publicKeyAlgorithm: certificate.publicKeyAlgorithm,
    serial: certificate.serialNumber,
    signatureAlgorithm: certificate.signatureAlgorithm,
    signatureDigestAlgorithm: certificate.signatureDigestAlgorithm,
    subjectFriendlyName: certificate.subjectFriendlyName,
    subjectName: certificate.subjectName,
    category,
    format: 'DER',
    id: `CRYPTOPRO_${category}_${certificate.thumbprint}`,
    issuerName: certificate.issuerName,
    type: 'CERTIFICATE',
    isSelfSigned: certificate.isSelfSigned,
    eku: certificate.enhancedKeyUsage,
    x509: base64Of(certificate),
    ...verdict,
  };
}

/** Returns Base64 without PEM header and footer lines. */
export const base64Of = (certificate: pki.Certificate): string => certificate.export().toString('base64');

/** Returns records of all certificates in a checked chain, with their verdicts. */
export function describeChain(chain: ChainResult): PkiItem[] {
  const verdicts = chainVerdict(chain);
  const companions = chain.links.map(({ certificate }) => certificate);
  return companions.map((data, i) =>
    describeCertificate(new pki.Certificate({ data, companions }), verdicts[i]),
  );
}

/** Returns a record of the certificate. It contains a verdict on the chain only if `isChainTested` is true. */
export async function convertCertificateToPkiItem(
  certificate: pki.Certificate,
  isChainTested: boolean,
): Promise<PkiItem> {
  return describeCertificate(certificate, isChainTested ? await verdictOn(certificate) : undefined);
}

/**
 * Checks the certificate chain as of now, and whether the key may be used for `purpose`. Set `wasValid` if an earlier check found
 * the certificate valid. It then stays valid after its expiry.
 */
export async function verdictOn(
  certificate: pki.Certificate,
  purpose?: ChainPurpose,
  wasValid = false,
): Promise<Verdict> {
  const chain = await verifyCertChainPromise(certificate, purpose);
  if (wasValid && chain.state === 'invalid' && chain.reason === 'expired') return { status: true };
  const verdict = chainVerdict(chain)[0]!;
  return {
    ...verdict,
    ...(wasValid && !verdict.status && !isRevokedForGood(chain) && { wasValid }),
    // A CA has not answered yet, and may still report that the certificate is revoked.
    ...(chain.isPreliminary && { isUnanswered: true }),
  };
}

/**
 * Whether the certificate itself was revoked for good, not only suspended. Then `wasValid` must be dropped. CAs remove expired
 * certificates from their CRLs, so after its expiry the certificate would seem valid again.
 */
const isRevokedForGood = ({ links: [link] }: ChainResult): boolean =>
  link!.faults.includes('revoked') && link!.isOnHold !== true;

/** Reads a certificate from Base64, with or without PEM header and footer lines. */
export function x509toObject(text: string): pki.Certificate {
  try {
    expectProvider();
    return pki.Certificate.import(Buffer.from(text), DataFormat.PEM);
  } catch (error) {
    throw asErrorMsg(error, 'x509toObject', { title: 'Не удалось конвертировать сертификат ' });
  }
}

/** Returns records of certificates from outside the store. They keep the original text in `x509`. */
export async function convertX509ToCertificates(texts?: readonly string[]): Promise<PkiItem[] | undefined> {
  if (!texts?.length) return undefined;
  return Promise.all(
    texts.map(async (x509) => ({ ...(await convertCertificateToPkiItem(x509toObject(x509), false)), x509 })),
  );
}
