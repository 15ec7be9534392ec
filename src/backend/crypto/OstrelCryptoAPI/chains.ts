import { utils, type ChainPurpose, type ChainResult, type pki } from '../../../../platform/crypto';
import { expectProvider, isCspAvailable } from '../provider';
import { asErrorMsg, failure } from '../../failure';
import { settled } from './settled';

/** Checks the certificate's chain, with the revocation data that its addresses give; says what is wrong with whom. */
export async function examineChain(
  certificate: pki.Certificate,
  purpose?: ChainPurpose,
): Promise<ChainResult> {
  expectProvider();
  try {
    return await utils.Csp.examineChain(certificate, purpose);
  } catch (error) {
    const title = `Не удалось проверить цепочку сертификатов для ${certificate.subjectFriendlyName}`;
    throw asErrorMsg(error, 'verifyCertificateChainAsync', { title });
  }
}

/** The certificate itself first and its root last. */
export async function buildChainAsyncPromise(
  certificate: pki.Certificate,
): Promise<pki.CertificateCollection> {
  const title = `Не удалось построить цепочку сертификатов для ${certificate.issuerFriendlyName}`;
  const call = 'buildChainAsync';
  if (!isCspAvailable) throw failure({ title, text: `${call}: CSP is not available` });
  return settled({ title, call }, (callback) => utils.Csp.buildChainAsync(certificate, callback));
}
