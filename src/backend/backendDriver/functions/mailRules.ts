/*
 * Worker functions that count the letters matching a rule, apply and save processing rules, and
 * save the settings of mailings. They keep no state of their own and differ in how a failure
 * leaves them. Counting and applying let a rejection pass to the caller, saving rules goes through
 * `reporting` with fixed texts, and saving mailing settings turns a thrown error into a normal
 * answer.
 */
import { SECTION } from '../../../constants/sections';
import type { MailRuleFunctions, WorkerHandlers } from '../../../types/messages';
import { failure, messageOf } from '../../failure';
import { applyRulesToIncoming, getCountMessagesMatchRule } from '../../mail/rules/applyRulesToIncoming';
import { reporting } from '../../report';
import { dataBase } from '../../singletons';

const SAVING_RULES = {
  title: 'Ошибка сохранения правил обработки почты',
  functionName: 'Не удалось сохранить правила обработки почты',
  service: SECTION.mail,
  operation: 'Сохранение правил обработки почты',
};

export const mailRuleFunctions: WorkerHandlers<MailRuleFunctions> = {
  getCountMessagesMatchRule: async ({ accountId, rule }) => ({
    result: await getCountMessagesMatchRule(accountId, rule),
  }),

  applyRulesToIncoming: async ({ accountId, rules }) => {
    // Awaited, so the empty answer means that the work has ended, and a rejection is not lost.
    await applyRulesToIncoming(accountId, rules);
    return {};
  },

  saveMailProcessingRules: ({ accountId, rules }) =>
    reporting(SAVING_RULES, () => {
      dataBase.setMailProcessingRules(accountId, rules);
      return {};
    }),

  // Returns the error as the result, because `saveMailings` in the window expects it there.
  saveMailingSettings: ({ accountId, mailingSettings }) => {
    try {
      dataBase.saveMailingSettings(accountId, mailingSettings);
      // `undefined` means success here: a caller has to inspect `result`, because a thrown error
      // does not reach it as a rejection.
      return { result: undefined };
    } catch (error) {
      return {
        result: failure({
          title: 'Вызов функции не обработан',
          text: `Ошибка соханения настроек автоматическиой отправки: ${messageOf(error)}`,
          service: SECTION.program,
          operation: 'Вызов функции backend',
        }),
      };
    }
  },
};
