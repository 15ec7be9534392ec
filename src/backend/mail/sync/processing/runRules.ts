import { setImmediate as nextTurn } from 'node:timers/promises';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import { asErrorMsg } from '../../../failure';
import { waitAtMost } from '../../../concurrency';
import { dataBase } from '../../../singletons';
import { rulesOf } from '../../rules/rulesOf';
import { processMessagesWithRules } from '../../rules/processMessagesWithRules';
import { resumeAttachmentSaves } from '../../rules/queueAttachmentSave';
import { ABOUT_RULES, showRuleErrors } from '../../rules/showRuleErrors';
import { runAgain } from '../../rules/runAgain';

/** So many letters share what their rules do on servers. */
const AT_ONCE = 100;

/**
 * Runs the rules of an account on what was noted; those of POP3 accounts wait. Most such servers let only one session into a
 * mailbox, and a rule that moves letters needs one.
 */
export async function runRules(account: MailAccountProfile): Promise<void> {
  if (account.incomeProtocol !== 'pop' && rulesOf(account).length > 0) await runWaitingRules(account);
}

/** Rules that save to a drive or write letters can take long. The account's mail comes all the same. */
const RULES_PATIENCE_MS = 3000;

/** Rules that are running, by their account: a fast and a full synchronisation go on side by side. */
const running = new Map<number, Promise<unknown>>();
/** Accounts whose rules have taken longer than anybody waits for. */
const slow = new Set<number>();

/** The rules that were put off, or cut off by the end of a process. */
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
  // Whoever has begun it notes that first.
  await nextTurn();
  try {
    showRuleErrors(await runAgain(id));
    // Also for letters that come meanwhile.
    for (let letters; (letters = dataBase.getLettersForRules(id, AT_ONCE)).length > 0;) {
      const ids = letters.map(({ previewId }) => previewId);
      dataBase.beginRules(ids);
      showRuleErrors(await processMessagesWithRules(id, letters));
      dataBase.endRules(ids);
      // Rules that match nothing wait for nothing: others would get no answer until the last letter.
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
