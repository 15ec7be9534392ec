import { basename } from 'node:path';
import type { pki } from '../../../../platform/crypto';
import type { PkiItem } from '../../../types/pkiItem';
import type { SignerProps } from '../../../types/signatures';
import { asErrorMsg, failure } from '../../failure';
import { forEachConcurrent } from '../../concurrency';
import { verifyCertChainPromise } from '../OstrelCryptoAPI';
import { describeChain } from '../pkiItems';
import { getCertForXmlParams, serialOf, verifyXmlSignature, type XmlVerifyInfo } from './verifyXmlSignature';

const signFormat = 'XMLDsig';

/** When the check started, and the state of the checked files. */
type Checked = Pick<SignerProps, 'verifyingTime' | 'checkedFiles'>;

/** Returns a record for each signature of an XML document. */
export async function getXmlSignProps(
  xmlPath: string,
  filePath: string,
  checked: Checked,
): Promise<SignerProps[]> {
  const signatures = await verifyXmlSignature(xmlPath);
  if (signatures.length === 0) return [{ isNotSigned: true }];
  const signers: SignerProps[] = [];
  const describe = async (found: XmlVerifyInfo | string): Promise<SignerProps> =>
    typeof found === 'string'
      ? { signFormat, serialNumber: '0', isValid: false, isOtherParams: true, reason: found }
      : describeSigner(found, filePath, checked);
  await forEachConcurrent(signatures, describe, (signer) => {
    signers.push(signatures.length > 1 ? { signerIndex: signers.length, ...signer } : signer);
  });
  return signers;
}

/** The signer is the owner of the key that made the signature, whatever other certificates the document contains. */
async function describeSigner(
  {
    verifyStatus,
    verificationCert: signer,
    verificationKey,
    isPartial,
    hasCertificate,
    keyInfo,
  }: XmlVerifyInfo,
  filePath: string,
  checked: Checked,
): Promise<SignerProps> {
  if (signer) {
    const { certs, isPreliminary } = await chainOf(signer, filePath);
    return {
      signFormat,
      issuerName: signer.issuerName,
      ocsp: {},
      serialNumber: signer.serialNumber,
      signatureAlgorithm: signer.signatureAlgorithm,
      signatureDigestAlgorithm: signer.signatureDigestAlgorithm,
      certs,
      isValid: verifyStatus && !isPartial && certs.every(({ status }) => status),
      isValidSign: verifyStatus,
      ...(isPreliminary && { isPreliminary }),
      ...checked,
      reason: !verifyStatus
        ? 'Документ изменён после подписания'
        : isPartial
          ? 'Подписана только часть документа'
          : certs[0]?.reason,
      ...(isPartial && { isPartial }),
    };
  }

  const { certificates, issuersSerials, keysWithParams } = keyInfo;
  const hints = certificates.length + issuersSerials.length + keysWithParams.length;
  if (!verificationKey && hints === 0) {
    throw failure({
      title: 'Не удалось получить сертификат подписчика и проверить подпись',
      text: 'getSignProps: no certificate no sign',
    });
  }
  // If the document contains a certificate, but no known key fits the signature, the signature is broken. Otherwise, the signer's
  // certificate is missing, and the signature cannot be checked (`isOtherParams`).
  const isOtherParams = verificationKey !== undefined || !hasCertificate;
  const missing = issuersSerials.filter((one) => getCertForXmlParams([one]).length === 0);
  const named = missing.map(serialOf).find(Boolean);
  const reason = `Неизвестно, кто подписал документ: ${
    named
      ? `импортируйте сертификат № ${named} в раздел «Других пользователей»`
      : 'нет сертификата, ключом которого сделана подпись'
  }`;
  return { signFormat, serialNumber: '0', isValid: false, reason, ...(isOtherParams && { isOtherParams }) };
}

/** Returns the certificate chain of the signer, from their own certificate to the root. */
async function chainOf(
  signer: pki.Certificate,
  filePath: string,
): Promise<{ certs: PkiItem[]; isPreliminary?: boolean }> {
  try {
    // Certificates that are only for encryption are not accepted, because other people often have access to their keys.
    const chain = await verifyCertChainPromise(signer, 'signing');
    return { certs: describeChain(chain), isPreliminary: chain.isPreliminary };
  } catch (error) {
    const title = `Не удалось получить свойства сертификата для файла ${basename(filePath)}`;
    throw asErrorMsg(error, 'getSignProps: get certProps', { title });
  }
}
