import { DataFormat, pki, type ChainPurpose, type ChainResult } from '../../../platform/crypto';
import type { PkiItem, StoreCategory } from '../../types/pkiItem';
import { asErrorMsg } from '../failure';
import { chainVerdict, type Verdict } from './chainVerdict';
import { verifyCertChainPromise } from './OstrelCryptoAPI/chains';
import { expectProvider } from './provider';

/** Key containers are not asked: such a record never belongs to MY. */
export const categoryOf = ({
  isCA,
  isSelfSigned,
}: pki.Certificate): Exclude<StoreCategory, 'MY' | 'Request'> =>
  !isCA ? 'AddressBook' : isSelfSigned ? 'ROOT' : 'CA';

/** A record that stands for the certificate wherever it goes: it carries the certificate's own text. */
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
    x509: textOf(certificate),
    ...verdict,
  };
}

/** Base64 without marker lines. */
export const textOf = (certificate: pki.Certificate): string => certificate.export().toString('base64');

/** The members of a chain that was checked, each with what the check says about it. */
export function describeChain(chain: ChainResult): PkiItem[] {
  const verdicts = chainVerdict(chain);
  const companions = chain.links.map(({ certificate }) => certificate);
  return companions.map((data, i) =>
    describeCertificate(new pki.Certificate({ data, companions }), verdicts[i]),
  );
}

/** With `isChainTested` the record tells whether the certificate's chain is valid, else it says nothing about it. */
export async function convertCertificateToPkiItem(
  certificate: pki.Certificate,
  isChainTested: boolean,
): Promise<PkiItem> {
  return describeCertificate(certificate, isChainTested ? await verdictOn(certificate) : undefined);
}

/**
 * Whether the certificate's chain is valid by now, and its key may be used so. Where it `wasValid` when its signature was there
 * already, that it has expired since speaks against nothing.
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
    // What an authority has yet to say may be that the certificate is revoked.
    ...(chain.isPreliminary && { isUnanswered: true }),
  };
}

/**
 * Authorities forget the revoked once their certificates have expired. A suspension may end before that, though, and an authority whose own
 * certificate was revoked may have another one.
 */
const isRevokedForGood = ({ links: [link] }: ChainResult): boolean =>
  link!.faults.includes('revoked') && link!.isOnHold !== true;

/** Takes Base64 with or without marker lines. */
export function x509toObject(text: string): pki.Certificate {
  try {
    expectProvider();
    return pki.Certificate.import(Buffer.from(text), DataFormat.PEM);
  } catch (error) {
    throw asErrorMsg(error, 'x509toObject', { title: 'Не удалось конвертировать сертификат ' });
  }
}

/** Records of certificates that come from outside the store; each keeps its own text, which stands for it from now on. */
export async function convertX509ToCertificates(texts?: readonly string[]): Promise<PkiItem[] | undefined> {
  if (!texts?.length) return undefined;
  return Promise.all(
    texts.map(async (x509) => ({ ...(await convertCertificateToPkiItem(x509toObject(x509), false)), x509 })),
  );
}
