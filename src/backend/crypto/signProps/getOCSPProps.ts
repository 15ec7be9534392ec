import { basename } from 'node:path';
import { pki, type cms } from '../../../../platform/crypto';
import type { PkiItem } from '../../../types/pkiItem';
import type { OCSPProps } from '../../../types/signatures';
import { asErrorMsg } from '../../failure';
import { membersOf } from '../membersOf';
import { buildChainAsyncPromise } from '../OstrelCryptoAPI';
import { convertCertificateToPkiItem, describeCertificate } from '../pkiItems';

/** The check had no revocation data about the responder, as is usual for those that nobody revokes. */
const REVOCATION_UNKNOWN = 0x80092012 | 0;

/** The response that proves a signer's certificate. */
export async function getOCSPProps(signer: cms.Signer, filePath: string): Promise<OCSPProps> {
  try {
    const response = signer.ocspResp;
    if (!response) throw new Error('В подписи нет ответа службы OCSP');
    const known = signer.certificateValues;
    const responder = known?.length ? response.getOcspCert(known) : undefined;
    const signStatus = response.Verify(responder) === 0;
    return {
      nextUpdate: String(response.NextUpdate()),
      ...(responder && (await describeResponder(response, responder))),
      signStatus,
      SRStatus: signStatus && response.Status() === pki.CPCertStatus.Good,
      producedAt: String(response.ProducedAt),
      respNumber: response.RespNumber,
      respStatus: response.RespStatus,
      revReason: response.RevReason(),
      revTime: response.RevTime(),
      signatureAlgorithmOid: response.SignatureAlgorithmOid,
      thisUpdate: String(response.ThisUpdate()),
    };
  } catch (error) {
    const title = `Не удалось получить свойства OCSP для файла ${basename(filePath)}`;
    throw asErrorMsg(error, 'getOCSPProps', { title });
  }
}

async function describeResponder(response: pki.OCSP, responder: pki.Certificate) {
  const answer = response.VerifyCertificate(responder);
  const certificates: PkiItem[] = [];
  for (const certificate of membersOf(await buildChainAsyncPromise(responder))) {
    // Valid when the response was made: by now its certificates may have expired.
    certificates.push(
      answer === 0
        ? describeCertificate(certificate, true)
        : await convertCertificateToPkiItem(certificate, true),
    );
  }
  return {
    cert: describeCertificate(responder, false),
    certificates,
    certStatus: answer === 0 || answer === REVOCATION_UNKNOWN,
    OCSPUrls: responder.OCSPUrls,
  } satisfies Partial<OCSPProps>;
}
