import type { MailProcessingRule } from '../../../types/mailRules';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { MAIL_ROUTE } from '../messagesState';
import { whenSaved } from './changeAccount';
import { readMailAccounts } from './loadMailAccounts';

/** The rule without `enable` and `error`, for comparison. */
const contentOf = ({ id, name, isAtLeastOne, conditions, action }: MailProcessingRule): string =>
  JSON.stringify([id, name, isAtLeastOne, conditions, action]);

/**
 * Returns new and changed rules with `applyToExisting`. A rule that was only switched on again is left out, unless the user has
 * also saved its form (`saved` holds the ids).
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
 * Called when the user leaves the page of rules: applies the changed ones to stored letters. `before` are the rules as they
 * were when the page was opened, `saved` the ids of those saved there.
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
