import { ONE_MINUTE } from '../../../constants';
import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { reportAll } from '../../report';

export const ABOUT_RULES = { service: SECTION.mail, operation: 'Обработка входящих сообщений' };

/** Error texts of the last minute, each with the timer that removes it. */
const shown = new Map<string, NodeJS.Timeout>();

/**
 * Shows errors of rules on the mail screen. Skips texts that were reported within the last minute, because thousands of letters
 * may fail for the same reason.
 */
export function showRuleErrors(errors: readonly ErrorMsg[]): void {
  const news = errors.filter(({ text = '' }) => {
    const known = shown.get(text);
    clearTimeout(known);
    shown.set(text, setTimeout(() => shown.delete(text), ONE_MINUTE).unref());
    return !known;
  });
  if (news.length > 0)
    sendMessageToRenderer('routeErrors', { route: '/mail', errors: reportAll(news, ABOUT_RULES) });
}
