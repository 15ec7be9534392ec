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
 * Returns the enabled rules with `applyToExisting` that are new or changed. A rule that was only switched on again counts only if
 * the user has also saved its form (`saved` holds the ids). Otherwise they may have forgotten that the rule has this option.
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
 * Applies new and changed rules to incoming letters that are already stored. Called when the user leaves the page of rules:
 * `before` are the rules as they were when it was opened, `saved` the ids of those saved there.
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
