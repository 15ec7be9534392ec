/*
 * Turns the OCSP response of a signer into plain properties for display. The responder's
 * certificate is looked up first, because both the signature check and the chain description
 * depend on it. Any failure is rethrown with the file's name, and `getSignerInfo` then fails too.
 */
import { basename } from 'node:path';
import { pki, type cms } from '../../../../platform/crypto';
import type { OCSPProps } from '../../../types/signatures';
import { asErrorMsg } from '../../failure';
import { describeChain } from '../pkiItems';

export async function getOCSPProps(
  response: pki.OCSP,
  signer: cms.Signer,
  filePath: string,
): Promise<OCSPProps> {
  try {
    const responder = response.getOcspCert(signer.certificateValues);
    // Zero means success. `SRStatus` below needs this as well as a Good status, so a Good answer
    // with a bad signature still gives false.
    const signStatus = response.Verify(responder) === 0;
    // Without a responder, the certificate fields are absent, not false.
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

/** Checks the responder's chain as of the time of the response, because its certificates may have expired since. */
async function describeResponder(response: pki.OCSP, responder: pki.Certificate) {
  const chain = await response.examineCertificate(responder);
  const certificates = describeChain(chain);
  // `certStatus` is separate from `signStatus`: a responder with the reason "expired" gives false
  // here, even if its signature verifies.
  return {
    cert: certificates[0],
    certificates,
    // Most responder certificates have no revocation data, so an unknown revocation status is accepted.
    certStatus: chain.state === 'valid' || chain.reason === 'revocationUnknown',
    OCSPUrls: responder.OCSPUrls,
  } satisfies Partial<OCSPProps>;
}
