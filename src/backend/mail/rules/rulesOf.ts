import type { MailAccountParams, MailAccountProfile } from '../../../types/mailAccount';
import type { MailProcessingRule } from '../../../types/mailRules';
import { dataBase } from '../../singletons';

export const rulesOf = ({ otherParams }: MailAccountProfile): readonly MailProcessingRule[] =>
  (JSON.parse(otherParams || '{}') as MailAccountParams).mailProcessingRules ?? [];

/** As they are now; none once the account has been removed. */
export const presentRules = (accountId: number): readonly MailProcessingRule[] =>
  dataBase
    .getMailAccounts()
    .filter(({ id }) => id === accountId)
    .flatMap(rulesOf);

/** The user may switch a rule off or delete it while it goes through thousands of letters. */
export const isStillOn = ({ id }: MailProcessingRule, accountId: number): boolean =>
  presentRules(accountId).some((rule) => rule.id === id && rule.enable);
