import type { MailProcessingRule } from '../../../types/mailRules';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { telling } from '../../user/telling';
import { MAIL_ROUTE } from '../messagesState';
import { whenSaved } from './changeAccount';
import { readMailAccounts } from './loadMailAccounts';

/** All but the mark of its failure. */
const contentOf = ({ id, enable, name, isAtLeastOne, conditions, action }: MailProcessingRule): string =>
  JSON.stringify([id, enable, name, isAtLeastOne, conditions, action]);

/** The rules that are new or different and that the user wants to have applied to stored letters, too. */
function rulesToApply(
  before: readonly MailProcessingRule[],
  now: readonly MailProcessingRule[],
): readonly MailProcessingRule[] {
  const known = new Set(before.map(contentOf));
  return now.filter((rule) => rule.enable && rule.action.applyToExisting && !known.has(contentOf(rule)));
}

/** The user has left the rules, which were `before` when he came: what he has changed is applied to stored letters. */
export const applyChangedRules = (
  accountId: number,
  before: readonly MailProcessingRule[],
): AppThunk<Promise<void>> =>
  telling(MAIL_ROUTE, async () => {
    await whenSaved(accountId);
    const account = (await readMailAccounts()).find(({ id }) => id === accountId);
    const rules = rulesToApply(before, account?.mailProcessingRules ?? []);
    if (rules.length > 0) await invokeBackend('applyRulesToIncoming', { accountId, rules });
  });
