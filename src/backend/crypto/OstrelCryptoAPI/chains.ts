import { utils, type pki } from '../../../../platform/crypto';
import { expectProvider, isCspAvailable } from '../provider';
import { failure } from '../../failure';
import { settled } from './settled';

/** Whether the certificate's chain is valid, with the revocation data that its addresses give. */
export async function verifyCertChainPromise(certificate: pki.Certificate): Promise<boolean> {
  expectProvider();
  const title = `Не удалось проверить цепочку сертификатов для ${certificate.subjectFriendlyName}`;
  return settled({ title, call: 'verifyCertificateChainAsync' }, (callback) =>
    utils.Csp.verifyCertificateChainAsync(certificate, callback),
  );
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
