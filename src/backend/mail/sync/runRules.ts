import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountParams, MailAccountProfile } from '../../../types/mailAccount';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import type { LetterForRules } from '../../database/messages/lettersForRules';
import { asErrorMsg } from '../../failure';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';
import { processMessagesWithRules } from '../rules/processMessagesWithRules';
import { inPieces } from './storedLetters';

const rulesOf = ({ otherParams }: MailAccountProfile) =>
  (JSON.parse(otherParams || '{}') as MailAccountParams).mailProcessingRules ?? [];

/**
 * Runs the rules of an account on letters that have come; those of POP3 accounts wait. Most such servers let only one session
 * into a mailbox, and a rule that moves letters needs one.
 */
export const runRules = (account: MailAccountProfile, letters: readonly LetterForRules[]): Promise<void> =>
  tellingFailures(async () => {
    if (rulesOf(account).length === 0) return;
    dataBase.addLettersForRules(account.id, letters);
    if (account.incomeProtocol !== 'pop') await runWaitingRules(account);
  });

/** Letters on which rules are running: a fast and a full synchronisation go on side by side. */
const running = new Set<number>();

/** The rules that were put off, or cut off by the end of a process. */
export const runWaitingRules = (account: MailAccountProfile): Promise<void> =>
  tellingFailures(async () => {
    const waiting = dataBase
      .getLettersForRules(account.id)
      .filter(({ previewId }) => !running.has(previewId));
    for (const { previewId } of waiting) running.add(previewId);
    try {
      for await (const letters of inPieces(waiting)) {
        const ids = letters.map(({ previewId }) => previewId);
        dataBase.beginRules(ids);
        tell(await processMessagesWithRules(letters, rulesOf(account)));
        dataBase.endRules(ids);
      }
    } finally {
      for (const { previewId } of waiting) running.delete(previewId);
    }
  });

const about = { service: 'Почта', operation: 'Обработка входящих сообщений' };

const tellingFailures = (work: () => Promise<void>): Promise<void> =>
  work().catch((error: unknown) => tell([asErrorMsg(error, 'processMessagesWithRules', about)]));

function tell(errors: readonly ErrorMsg[]): void {
  if (errors.length > 0)
    sendMessageToRenderer('routeErrors', { route: '/mail', errors: reportAll(errors, about) });
}
