import { basename } from 'node:path';
import type { ChainResult, cms, pki } from '../../../../platform/crypto';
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
  const { isCades, cadesType } = signer;
  // The check of the chain heeds it as far as it is genuine: anybody can add one to a signature.
  const response = cadesEnabled ? signer.ocspResp : undefined;
  // Authorities of each may be silent: they are waited for together.
  const [chain, ocsp, timestamps] = await Promise.all([
    checkChain(signer, filePath),
    response ? getOCSPProps(response, signer, filePath) : {},
    cadesEnabled ? getTSPProps(signer, filePath) : [],
  ]);
  return {
    signerIndex: signer.index,
    ...(cadesEnabled && { isCades, cadesType }),
    issuerName: signer.issuerName,
    ocsp,
    serialNumber: signer.serialNumber,
    signatureAlgorithm: certificate.signatureAlgorithm,
    signatureDigestAlgorithm: signer.signatureDigestAlgorithm,
    signingTime: signer.signingTime,
    timestamps,
    ...chain,
    reason: chain.certs[0]?.reason,
  } satisfies SignerProps & { readonly isCertBroken: boolean };
}

/** The one certificate that counts: its chain is shown, and its key has to verify the signature. */
export function getSignerCert(signer: cms.Signer): pki.Certificate | undefined {
  const certificate = signer.findCertificate();
  if (certificate) signer.certificate = certificate;
  return certificate;
}

/** The signer held at the time of the stamp, if only somebody could tell whether that time is true. */
function describeDoubted(chain: ChainResult, stampService: ChainResult): PkiItem[] {
  const [signer, ...issuers] = describeChain(chain);
  // When the signer's own certificate could not be checked either, that is told, not the stamp service's trouble.
  const verdict = signer!.status && chainVerdict(stampService, 'службы штампов времени')[0];
  return [{ ...signer, ...verdict }, ...issuers];
}

/** The chain as of the moment that a trusted time stamp proves, else as of now. */
async function checkChain(signer: cms.Signer, filePath: string) {
  try {
    const { chain, doubtedService, provenTime, isPreliminary } = await signer.checkTrust();
    return {
      certs: doubtedService ? describeDoubted(chain, doubtedService) : describeChain(chain),
      isCertChainValid: chain.state === 'valid' && !doubtedService,
      isCertBroken: chain.state === 'invalid' && KNOWN_FAULTS.includes(chain.reason),
      ...(provenTime && { provenTime }),
      ...(isPreliminary && { isPreliminary }),
    };
  } catch (error) {
    const title = `Не удалось получить свойства сертификата для файла ${basename(filePath)}`;
    throw asErrorMsg(error, 'getSignProps: get certProps', { title });
  }
}
