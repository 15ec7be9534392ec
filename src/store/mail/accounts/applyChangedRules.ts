import type { MailProcessingRule } from '../../../types/mailRules';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { MAIL_ROUTE } from '../messagesState';
import { whenSaved } from './changeAccount';
import { readMailAccounts } from './loadMailAccounts';

/** All but its switch and the mark of its failure. */
const contentOf = ({ id, name, isAtLeastOne, conditions, action }: MailProcessingRule): string =>
  JSON.stringify([id, name, isAtLeastOne, conditions, action]);

/**
 * The rules that are new or different and that the user wants to have applied to stored letters, too. One that is only switched
 * on again is for new letters: he may have forgotten what he wanted when he saved it.
 */
function rulesToApply(
  before: readonly MailProcessingRule[],
  now: readonly MailProcessingRule[],
  saved: ReadonlySet<string>,
): readonly MailProcessingRule[] {
  const known = new Set(before.filter(({ id, enable }) => enable || !saved.has(id)).map(contentOf));
  return now.filter((rule) => rule.enable && rule.action.applyToExisting && !known.has(contentOf(rule)));
}

/**
 * The user has left the rules, which were `before` when he came, and of which he has `saved` some: what he has changed is applied
 * to stored letters.
 */
export const applyChangedRules = (
  accountId: number,
  before: readonly MailProcessingRule[],
  saved: ReadonlySet<string>,
): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async () => {
    await whenSaved(accountId);
    const account = (await readMailAccounts()).find(({ id }) => id === accountId);
    const rules = rulesToApply(before, account?.mailProcessingRules ?? [], saved);
    if (rules.length > 0) await invokeBackend('applyRulesToIncoming', { accountId, rules });
  });
