import type { MailAccountParams, MailAccountProfile } from '../../../types/mailAccount';
import type { MailProcessingRule } from '../../../types/mailRules';

export const rulesOf = ({ otherParams }: MailAccountProfile): readonly MailProcessingRule[] =>
  (JSON.parse(otherParams || '{}') as MailAccountParams).mailProcessingRules ?? [];
