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

/**
 * Faults that prove that a certificate is invalid. "badSignature" is missing, because it may only mean that this program does not
 * know the signature algorithm.
 */
const KNOWN_FAULTS: readonly string[] = ['revoked', 'expired', 'untrustedRoot', 'issuerNotFound'];

/** Describes a signer, with the certificate chain, time stamps and OCSP response. */
export async function getSignerInfo(signer: cms.Signer, certificate: pki.Certificate, filePath: string) {
  const { isCades, cadesType } = signer;
  // Only for display. `checkTrust` decides whether the response counts, because anybody can add one to a signature.
  const response = cadesEnabled ? signer.ocspResp : undefined;
  // In parallel, because each of these services may take long to respond.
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

/**
 * Returns the signer's certificate, and sets it in `signer`, so that the signature is checked with the certificate that is shown.
 */
export function getSignerCert(signer: cms.Signer): pki.Certificate | undefined {
  const certificate = signer.findCertificate();
  if (certificate) signer.certificate = certificate;
  return certificate;
}

/**
 * Describes the chain of a signer whose signature depends on a time stamp, if the certificate of the time-stamp service could not
 * be checked. That problem becomes the signer's verdict.
 */
function describeDoubted(chain: ChainResult, stampService: ChainResult): PkiItem[] {
  const [signer, ...issuers] = describeChain(chain);
  // The problem of the time-stamp service becomes the verdict only if the signer's own certificate is valid. Otherwise, the fault
  // of the signer's certificate is shown.
  const verdict = signer!.status && chainVerdict(stampService, 'службы штампов времени')[0];
  return [{ ...signer, ...verdict }, ...issuers];
}

/** Checks the chain as of the time that a trusted time stamp proves, or else as of now. */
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
