import { isDeepStrictEqual } from 'node:util';
import type { MailAccountParams, MailAccountProfile } from '../../../types/mailAccount';
import type { MailProcessingRule } from '../../../types/mailRules';
import { dataBase } from '../../singletons';

export const rulesOf = ({
  otherParams,
}: Pick<MailAccountProfile, 'otherParams'>): readonly MailProcessingRule[] =>
  (JSON.parse(otherParams || '{}') as MailAccountParams).mailProcessingRules ?? [];

/** Caches the parsed rules by account id, because they are read again for each letter. */
const lastRead = new Map<number, { readonly text?: string; readonly rules: readonly MailProcessingRule[] }>();

/** Returns the rules as stored now; none if the account is deleted. */
export function currentRules(accountId: number): readonly MailProcessingRule[] {
  const text = dataBase.getOtherParams(accountId);
  const known = lastRead.get(accountId);
  if (known && known.text === text) return known.rules;
  const rules = rulesOf({ otherParams: text ?? null });
  lastRead.set(accountId, { text, rules });
  return rules;
}

/** Returns the stored version of a rule, or undefined if it is disabled or deleted. The user may change it during a long run. */
export const currentRule = (
  { id }: Pick<MailProcessingRule, 'id'>,
  accountId: number,
): MailProcessingRule | undefined => currentRules(accountId).find((rule) => rule.id === id && rule.enable);

/**
 * Returns the parts of a rule that decide what it does. The JSON round trip drops undefined properties, or else a rule would
 * differ from its stored version, which lacks them.
 */
const workOf = ({ conditions, isAtLeastOne = false, action }: MailProcessingRule): unknown =>
  JSON.parse(JSON.stringify({ conditions, isAtLeastOne, action }));

/** Whether two versions of a rule do the same with the same letters. */
export const areRulesEquivalent = (one: MailProcessingRule, other: MailProcessingRule): boolean =>
  one === other || isDeepStrictEqual(workOf(one), workOf(other));
