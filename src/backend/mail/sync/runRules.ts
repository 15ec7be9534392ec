import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountParams, MailAccountProfile } from '../../../types/mailAccount';
import { sendMessageToRenderer } from '../../backendDriver/workerMessages';
import { asErrorMsg } from '../../failure';
import { reportAll } from '../../report';
import { processMessagesWithRules, type LetterForRules } from '../rules/processMessagesWithRules';
import { inPieces } from './storedLetters';

const waiting = new Map<number, LetterForRules[]>();

/**
 * Runs the rules of an account on letters that have come; those of POP3 accounts wait. Most such servers let only one session
 * into a mailbox, and a rule that moves letters needs one.
 */
export async function runRules(
  account: MailAccountProfile,
  letters: readonly LetterForRules[],
): Promise<void> {
  if (account.incomeProtocol !== 'pop') return runNow(account, letters);
  const others = waiting.get(account.id) ?? [];
  others.push(...letters);
  waiting.set(account.id, others);
}

/** To be called when the session that has fetched them has ended. */
export async function runWaitingRules(account: MailAccountProfile): Promise<void> {
  const letters = waiting.get(account.id) ?? [];
  waiting.delete(account.id);
  for await (const some of inPieces(letters)) await runNow(account, some);
}

async function runNow(account: MailAccountProfile, letters: readonly LetterForRules[]): Promise<void> {
  const about = { service: 'Почта', operation: 'Обработка входящих сообщений' };
  let errors: readonly ErrorMsg[];
  try {
    const { mailProcessingRules: rules = [] } = JSON.parse(account.otherParams || '{}') as MailAccountParams;
    errors = await processMessagesWithRules(letters, rules);
  } catch (error) {
    errors = [asErrorMsg(error, 'processMessagesWithRules', about)];
  }
  if (errors.length > 0)
    sendMessageToRenderer('routeErrors', { route: '/mail', errors: reportAll(errors, about) });
}
