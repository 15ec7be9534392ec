import type { cms } from '../../../../platform/crypto';

type Check = NonNullable<cms.Signer['lastCheck']>;

/** Explains why a signature is invalid, in one sentence for the user. Returns undefined if it is valid. */
export function whyBroken(check: Check | undefined): string | undefined {
  if (!check || check.state === 'noContent') return 'Не найден подписанный документ';
  if (check.state === 'valid') return undefined;
  switch (check.reason) {
    case 'contentChanged':
      // Another document with the same name may have been put beside the signature.
      return 'Документ изменён после подписания или заменён другим';
    case 'signatureWrong':
      return 'Подпись повреждена или сделана не ключом этого сертификата';
    case 'otherCertificate':
      return 'В подписи назван другой сертификат';
    case 'attributesWrong':
      return 'Сведения, подписанные вместе с документом, неполны или противоречивы';
    case 'algorithmUnknown':
      return 'Алгоритм подписи ненадёжен или не поддерживается';
  }
}
