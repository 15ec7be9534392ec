import type { cms } from '../../../../platform/crypto';

type Check = NonNullable<cms.Signer['lastCheck']>;

/** Why a signature itself does not hold, in one sentence for the user; nothing for one that does. */
export function whyBroken(check: Check | undefined): string | undefined {
  if (!check || check.state === 'noContent') return 'Не найден подписанный документ';
  if (check.state === 'valid') return undefined;
  switch (check.reason) {
    case 'contentChanged':
      // Under the name of the signed one, a stranger's may lie beside the signature.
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
