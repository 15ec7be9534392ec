import { basename } from 'node:path';
import { pki, type cms } from '../../../../platform/crypto';
import type { PkiItem } from '../../../types/pkiItem';
import type { SignerProps } from '../../../types/signatures';
import { asErrorMsg } from '../../failure';
import { describeChain } from '../pkiItems';
import { cadesEnabled } from '../provider';
import { getOCSPProps } from './getOCSPProps';
import { getTSPProps } from './getTSPProps';

/** Who signed, by this certificate, and what the signature carries to prove it. */
export async function getSignerInfo(signer: cms.Signer, certificate: pki.Certificate, filePath: string) {
  const { certs, isTrusted, isPreliminary } = await checkChain(signer, filePath);

  const { isCades, cadesType } = signer;
  // Without one the certificate is proven by revocation lists or by what its authority says now.
  const response = cadesEnabled ? signer.ocspResp : undefined;
  // What the signature says for its certificate proves nothing by itself, but it may say something against it.
  const isAccused = response !== undefined && response.Status() !== pki.CPCertStatus.Good;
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
    isCertChainValid: isTrusted && !isAccused,
    ...(isPreliminary && { isPreliminary }),
    reason:
      certs[0]?.reason ?? (isAccused ? 'Ответ службы OCSP в подписи не подтверждает сертификат' : undefined),
  } satisfies SignerProps;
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
): Promise<{ certs: PkiItem[]; isTrusted: boolean; isPreliminary: boolean }> {
  try {
    const { chain, isPreliminary } = await signer.checkTrust();
    return { certs: describeChain(chain), isTrusted: chain.state === 'valid', isPreliminary };
  } catch (error) {
    const title = `Не удалось получить свойства сертификата для файла ${basename(filePath)}`;
    throw asErrorMsg(error, 'getSignProps: get certProps', { title });
  }
}
