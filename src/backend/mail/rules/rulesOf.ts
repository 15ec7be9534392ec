import { isDeepStrictEqual } from 'node:util';
import type { MailAccountParams, MailAccountProfile } from '../../../types/mailAccount';
import type { MailProcessingRule } from '../../../types/mailRules';
import { dataBase } from '../../singletons';

export const rulesOf = ({
  otherParams,
}: Pick<MailAccountProfile, 'otherParams'>): readonly MailProcessingRule[] =>
  (JSON.parse(otherParams || '{}') as MailAccountParams).mailProcessingRules ?? [];

/** Of each account what was read last: each of its rules asks for them again for every few letters. */
const lastRead = new Map<number, { readonly text?: string; readonly rules: readonly MailProcessingRule[] }>();

/** As they are now; none once the account has been removed. */
export function currentRules(accountId: number): readonly MailProcessingRule[] {
  const text = dataBase.getOtherParams(accountId);
  const known = lastRead.get(accountId);
  if (known && known.text === text) return known.rules;
  const rules = rulesOf({ otherParams: text ?? null });
  lastRead.set(accountId, { text, rules });
  return rules;
}

/** The user may switch a rule off, change or delete it while it goes through thousands of letters. Nothing when it is off. */
export const currentRule = (
  { id }: Pick<MailProcessingRule, 'id'>,
  accountId: number,
): MailProcessingRule | undefined => currentRules(accountId).find((rule) => rule.id === id && rule.enable);

/** As it is stored: there nothing stands for what a rule does not say. */
const workOf = ({ conditions, isAtLeastOne = false, action }: MailProcessingRule): unknown =>
  JSON.parse(JSON.stringify({ conditions, isAtLeastOne, action }));

/** Whether two versions of a rule do the same with the same letters. */
export const doTheSame = (one: MailProcessingRule, other: MailProcessingRule): boolean =>
  one === other || isDeepStrictEqual(workOf(one), workOf(other));
