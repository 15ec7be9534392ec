import { setImmediate as nextTurn } from 'node:timers/promises';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import { asErrorMsg } from '../../../failure';
import { waitAtMost } from '../../../concurrency';
import { dataBase } from '../../../singletons';
import { rulesOf } from '../../rules/rulesOf';
import { processMessagesWithRules } from '../../rules/processMessagesWithRules';
import { resumeAttachmentSaves } from '../../rules/queueAttachmentSave';
import { ABOUT_RULES, showRuleErrors } from '../../rules/showRuleErrors';
import { retryRuleActions } from '../../rules/retryRuleActions';

/** Batch size. The rules of a batch share their commands to mail servers. */
const AT_ONCE = 100;

/**
 * Runs the rules for the queued letters of an account, but not for POP3: most such servers allow only one session, and a rule
 * that moves letters needs one. There, the rules run at the end of the sync.
 */
export async function runRules(account: MailAccountProfile): Promise<void> {
  if (account.incomeProtocol !== 'pop' && rulesOf(account).length > 0) await runWaitingRules(account);
}

/** How long a sync waits for the rules, which may take long to send letters. After that, it goes on without them. */
const RULES_PATIENCE_MS = 3000;

/** Running rules by account id. A fast and a full sync of an account share them. */
const running = new Map<number, Promise<unknown>>();
/** Accounts whose rules take longer than `RULES_PATIENCE_MS`. Syncs no longer wait for them. */
const slow = new Set<number>();

/** Runs the rules for all queued letters, including those that an ended process has left. */
export async function runWaitingRules(account: MailAccountProfile): Promise<void> {
  resumeAttachmentSaves();
  const { id } = account;
  if (slow.has(id)) return;
  const rules = running.get(id) ?? tellingFailures(() => runAll(id));
  running.set(id, rules);
  await waitAtMost(RULES_PATIENCE_MS, rules);
  if (running.get(id) === rules) slow.add(id);
}

async function runAll(id: number): Promise<void> {
  // Let the caller add this promise to `running` before `finally` removes it.
  await nextTurn();
  try {
    showRuleErrors(await retryRuleActions(id));
    // The loop also takes letters that arrive while it runs.
    for (let letters; (letters = dataBase.getLettersForRules(id, AT_ONCE)).length > 0;) {
      const ids = letters.map(({ previewId }) => previewId);
      dataBase.beginRules(ids);
      showRuleErrors(await processMessagesWithRules(id, letters));
      dataBase.endRules(ids);
      // Rules that match nothing await nothing, so without this the process would not respond until the last letter.
      await nextTurn();
    }
  } finally {
    running.delete(id);
    slow.delete(id);
  }
}

const tellingFailures = (work: () => Promise<void>): Promise<void> =>
  work().catch((error: unknown) =>
    showRuleErrors([asErrorMsg(error, 'processMessagesWithRules', ABOUT_RULES)]),
  );
