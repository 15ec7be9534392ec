import { setImmediate as nextTurn } from 'node:timers/promises';
import type { ErrorMsg } from '../../../types/errors';
import type { MailProcessingRule } from '../../../types/mailRules';
import type { LetterForRules } from '../../database/messages/lettersForRules';
import { asErrorMsg } from '../../failure';
import { AutomaticSender } from '../sending/AutomaticSender';
import { performActions, type MatchedByRule } from './performActions';
import { checkMessageAgainstRule, readLetter } from './ruledLetter';
import { areRulesEquivalent, currentRule, currentRules } from './rulesOf';
import { RULE_FAILED } from './markRuleAsFailed';

/**
 * Runs the enabled rules of an account on stored letters, in their order, and returns the failures. The conditions of all rules
 * are checked against the letters as they were before the first rule changed them. Delivery reports and read receipts are never
 * answered or forwarded.
 *
 * If the user changes a rule while it runs, the remaining letters are checked against the new version. Rules in `given`, which
 * the user applies to old letters, stop instead, because the user has not asked to apply the new version.
 */
export async function processMessagesWithRules(
  accountId: number,
  letters: readonly LetterForRules[],
  given?: readonly MailProcessingRule[],
): Promise<ErrorMsg[]> {
  const run = new RulesRun(accountId, letters, given !== undefined);
  await run.run((given ?? currentRules(accountId)).filter(({ enable }) => enable));
  return run.errorMsgs;
}

class RulesRun {
  readonly errorMsgs: ErrorMsg[] = [];
  private readonly sender = new AutomaticSender();

  constructor(
    private readonly accountId: number,
    private readonly letters: readonly LetterForRules[],
    private readonly areRulesGiven: boolean,
  ) {}

  async run(rules: readonly MailProcessingRule[]): Promise<void> {
    if (rules.length === 0) return;
    let waiting = await this.read(this.letters, rules);
    for (const rule of rules) {
      const finished = await this.runRule(rule, waiting);
      waiting = waiting.filter(({ id }) => !finished.has(id));
      // Searching long letters with hundreds of rules takes a while. Let the process answer other requests in between.
      await nextTurn();
    }
  }

  /** Runs one rule. Returns the ids of the letters that the following rules must skip. */
  private async runRule(
    rule: MailProcessingRule,
    letters: readonly MatchedByRule[],
  ): Promise<ReadonlySet<number>> {
    const finished = new Set<number>();
    let known = rule;
    for (let left = letters; left.length > 0;) {
      const now = currentRule(rule, this.accountId);
      const isSame = now && areRulesEquivalent(now, known);
      if (!now || (!isSame && this.areRulesGiven)) break;
      // The rule's new conditions may ask for parts of the letters that were not read before.
      if (!isSame) left = await this.readAgain(left, now);
      known = now;
      const matched = left.filter((letter) => checkMessageAgainstRule(letter, now));
      if (matched.length === 0) break;
      const done = await performActions(matched, now, this.sender);
      this.errorMsgs.push(...done.errorMsgs);
      left = done.left;
      if (now.action.finishProcessing)
        for (const letter of matched) if (!left.includes(letter)) finished.add(letter.id);
    }
    return finished;
  }

  private readAgain(
    letters: readonly MatchedByRule[],
    rule: MailProcessingRule,
  ): Promise<readonly MatchedByRule[]> {
    const ids = new Set(letters.map(({ id }) => id));
    return this.read(
      this.letters.filter(({ previewId }) => ids.has(previewId)),
      [rule],
    );
  }

  private async read(
    letters: readonly LetterForRules[],
    rules: readonly MailProcessingRule[],
  ): Promise<readonly MatchedByRule[]> {
    const { accountId } = this;
    const read: MatchedByRule[] = [];
    for (const { previewId, mayWrite, isBegun: isRepeated = false } of letters)
      try {
        const letter = await readLetter(previewId, rules);
        // `accountId` is the account of the rules. The letter may have been moved to another account.
        if (letter) read.push({ ...letter, accountId, mayWrite: mayWrite && !letter.isReport, isRepeated });
      } catch (error) {
        this.errorMsgs.push(asErrorMsg(error, 'processMessagesWithRules', RULE_FAILED));
      }
    return read;
  }
}
