import { utils, type ChainPurpose, type OnlineChainResult, type pki } from '../../../../platform/crypto';
import { expectProvider } from '../provider';
import { asErrorMsg } from '../../failure';

/** Checks the certificate chain, and downloads missing revocation data. The result lists the faults of each certificate. */
export async function verifyCertChainPromise(
  certificate: pki.Certificate,
  purpose?: ChainPurpose,
): Promise<OnlineChainResult> {
  expectProvider();
  try {
    return await utils.Csp.examineChain(certificate, purpose);
  } catch (error) {
    const title = `Не удалось проверить цепочку сертификатов для ${certificate.subjectFriendlyName}`;
    throw asErrorMsg(error, 'verifyCertificateChainAsync', { title });
  }
}
