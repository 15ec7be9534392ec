import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { failure } from '../../failure';

export const RULE_FAILED = {
  title: 'Ошибка обработки писем. Одно или несколько правил работает некорректно.',
  service: SECTION.mailAccounts,
  operation: 'Настройки почтового аккаунта',
};

/** Marks a rule in the window as failed, with the causes. Returns them as error records. */
export function markRuleAsFailed(idRule: string, causes: Iterable<string>): ErrorMsg[] {
  const errorMsgs = [...causes].map((text) => failure({ ...RULE_FAILED, text }));
  if (errorMsgs.length > 0)
    sendMessageToRenderer(
      'ruleErrors',
      errorMsgs.map((record) => ({ idRule, ...record })),
    );
  return errorMsgs;
}
