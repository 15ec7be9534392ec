import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { PkiItem } from '../../../types/pkiItem';
import { keyUsagePolicy } from '../../crypto/OstrelCryptoAPI';
import { verifyCertChainPromise } from '../../crypto/OstrelCryptoAPI/chains';
import { asErrorMsg, failure } from '../../failure';
import { certStore } from '../../singletons';

/** Certificates to sign and encrypt a letter with, as PEM texts. */
export interface ChosenCertificates {
  readonly signer?: string;
  readonly recipients: readonly string[];
  /** Bcc recipients, each with the certificates for their own copy. */
  readonly hidden: readonly { readonly recipient: string; readonly certificates: readonly string[] }[];
  readonly policy: string;
}

/** Returns the signing certificate of the account, or undefined if none is chosen. */
export function signingCertificateOf({ certificate }: MailAccountProfile): PkiItem | undefined {
  const item = JSON.parse(certificate || '{}') as PkiItem | null;
  return item && Object.keys(item).length > 0 ? item : undefined;
}

/** Throws if a certificate is revoked: its key may be stolen, and the thief could read the letter. */
async function expectNotRevoked(item: PkiItem): Promise<void> {
  const { links } = await verifyCertChainPromise(certStore.getCertificate(item));
  if (!links.some(({ faults }) => faults.includes('revoked'))) return;
  const title = `Сертификат ${item.subjectFriendlyName} отозван: шифровать для него нельзя`;
  throw failure({
    title,
    text: 'Выберите для получателя другой сертификат в контактах, а для себя в настройках аккаунта',
  });
}

/**
 * Returns the certificates to sign and encrypt a letter with. If this adds errors to `errorMsgs`, the letter must not be sent.
 */
export async function chooseCertificates(
  { sign, signer: hash, encrypted, recipients = [], hiddenRecipients = [] }: SendMessageParams,
  account: MailAccountProfile,
  errorMsgs: ErrorMsg[],
): Promise<ChosenCertificates> {
  const tryTo = async (title: string, work: () => string | Promise<string>): Promise<string> => {
    try {
      return await work();
    } catch (error) {
      errorMsgs.push(asErrorMsg(error, '', { title }));
      return '';
    }
  };
  const item = sign ? signingCertificateOf(account) : undefined;
  if (sign && !item) {
    const title = 'В профиле не выбран сертификат для подписи';
    errorMsgs.push(failure({ title, text: title }));
  }
  if (item && hash && item.hash !== hash) {
    const title = 'Сертификат подписи почтового аккаунта изменился';
    errorMsgs.push(
      failure({ title, text: 'Проверьте его в настройках аккаунта и отправьте письмо ещё раз' }),
    );
  }
  const signer =
    item &&
    (await tryTo(`Не удалось установить сертификат ${item.subjectFriendlyName} для подписи`, () =>
      certStore.certInfoToPem(item),
    ));
  if (!encrypted) return { signer, recipients: [], hidden: [], policy: '' };

  if (recipients.length === 0) {
    const title = 'Не у всех получателей есть сертификат для шифрования';
    errorMsgs.push(failure({ title, text: 'У всех получателей нет сертификата для шифрования' }));
  }
  const toPems = (certificates: readonly PkiItem[]): Promise<string[]> =>
    Promise.all(
      certificates.map((certificate) =>
        tryTo(`Не удалось преобразовать сертификат ${certificate.subjectFriendlyName}`, async () => {
          await expectNotRevoked(certificate);
          return certStore.certInfoToPem(certificate);
        }),
      ),
    );
  const hidden = await Promise.all(
    hiddenRecipients.map(async ({ recipient, certificates }) => ({
      recipient,
      certificates: await toPems(certificates),
    })),
  );
  const policy = await tryTo('Не удалось установить сертификаты для шифрования', keyUsagePolicy);
  return { signer, recipients: await toPems(recipients), hidden, policy };
}
