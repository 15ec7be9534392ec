import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import { notYet } from '../notYet';

export interface RuleLimits {
  /** Of old letters and reports nobody is written to: neither answers nor forwards. */
  readonly mayWrite: boolean;
}

/** Runs the enabled rules on a stored letter, in their order. Gives the failures. */
export const processMessageWithRules = (
  _previewId: number,
  _rules: readonly MailProcessingRule[],
  _accountId: number,
  _limits: RuleLimits,
): Promise<readonly ErrorMsg[]> => notYet('processMessageWithRules');

export const checkMessageAgainstRule = (_previewId: number, _rule: MailProcessingRule): Promise<boolean> =>
  notYet('checkMessageAgainstRule');
