import { basename } from 'node:path';
import type { cms, pki } from '../../../../platform/crypto';
import type { PkiItem } from '../../../types/pkiItem';
import type { SignerProps } from '../../../types/signatures';
import { asErrorMsg } from '../../failure';
import { chainVerdict } from '../chainVerdict';
import { describeChain } from '../pkiItems';
import { cadesEnabled } from '../provider';
import { getOCSPProps } from './getOCSPProps';
import { getTSPProps } from './getTSPProps';

/** What speaks against a certificate for certain. A wrong signature under it may only be one by an unknown algorithm. */
const KNOWN_FAULTS: readonly string[] = ['revoked', 'expired', 'untrustedRoot', 'issuerNotFound'];

/** Who signed, by this certificate, and what the signature carries to prove it. */
export async function getSignerInfo(signer: cms.Signer, certificate: pki.Certificate, filePath: string) {
  const { certs, isTrusted, isPreliminary, isCertBroken } = await checkChain(signer, filePath);

  const { isCades, cadesType } = signer;
  // The check of the chain has heeded it as far as it is genuine: anybody can add one to a signature.
  const response = cadesEnabled ? signer.ocspResp : undefined;
  return {
    signerIndex: signer.index,
    ...(cadesEnabled && { isCades, cadesType }),
    issuerName: signer.issuerName,
    ocsp: response ? await getOCSPProps(response, signer, filePath) : {},
    serialNumber: signer.serialNumber,
    signatureAlgorithm: certificate.signatureAlgorithm,
    signatureDigestAlgorithm: signer.signatureDigestAlgorithm,
    signingTime: signer.signingTime,
    certs,
    timestamps: cadesEnabled ? await getTSPProps(signer, filePath) : [],
    isCertChainValid: isTrusted,
    ...(isPreliminary && { isPreliminary }),
    reason: certs[0]?.reason,
    isCertBroken,
  } satisfies SignerProps & { readonly isCertBroken: boolean };
}

/** The one certificate that counts: its chain is shown, and its key has to verify the signature. */
export function getSignerCert(signer: cms.Signer): pki.Certificate | undefined {
  const certificate = signer.findCertificate();
  if (certificate) signer.certificate = certificate;
  return certificate;
}

/** The chain as of the moment that a trusted time stamp proves, else as of now. */
async function checkChain(
  signer: cms.Signer,
  filePath: string,
): Promise<{ certs: PkiItem[]; isTrusted: boolean; isPreliminary: boolean; isCertBroken: boolean }> {
  try {
    const { chain, doubtedService, isPreliminary } = await signer.checkTrust();
    const certs = describeChain(chain);
    if (!doubtedService || chain.state === 'invalid') {
      const isTrusted = chain.state === 'valid';
      const isCertBroken = chain.state === 'invalid' && KNOWN_FAULTS.includes(chain.reason);
      return { certs, isTrusted, isPreliminary, isCertBroken };
    }
    // The signer held at the time of the stamp, if only somebody could tell whether that time is true.
    const verdict = chainVerdict(doubtedService, 'службы штампов времени')[0];
    return {
      certs: certs.map((member, i) => (i === 0 ? { ...member, ...verdict } : member)),
      isTrusted: false,
      isPreliminary,
      isCertBroken: false,
    };
  } catch (error) {
    const title = `Не удалось получить свойства сертификата для файла ${basename(filePath)}`;
    throw asErrorMsg(error, 'getSignProps: get certProps', { title });
  }
}
