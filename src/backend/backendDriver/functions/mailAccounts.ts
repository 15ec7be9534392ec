/*
 * Manages mail accounts: stored connection profiles, test connections, special folders and account
 * deletion. Before an account is stored, the handlers work on the connection form, which
 * `accountOf` converts; afterwards they read the account from the database by id. Some handlers
 * use `reporting`, where a failure rejects the call, and others use `resultOf`, where the caller
 * gets a fallback value together with the errors.
 */
import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { SECTION } from '../../../constants/sections';
import { fillProfileFromAccount } from '../../../shared/mail/mailAccounts';
import type { MailConnectionForm } from '../../../types/mailRequests';
import type { MailAccountFunctions, WorkerHandlers } from '../../../types/messages';
import { failure } from '../../failure';
import { isNotFoundError } from '../../files';
import { logger } from '../../journal';
import { addServerSpecialFolders } from '../../mail/accounts/addServerSpecialFolders';
import { addSpecialUseFolders, removeSpecialUseFolders } from '../../mail/accounts/specialUseFolders';
import { tryConnectMailAccount } from '../../mail/accounts/tryConnectMailAccount';
import { reportAll, reporting, resultOf } from '../../report';
import { dataBase } from '../../singletons';

const service = SECTION.mail;

/** Converts the connection form to an account that is not stored yet. */
const accountOf = (form: MailConnectionForm) =>
  fillProfileFromAccount({
    mailAccountConnectionParams: { ...form, outgoing: {} },
    mailAccountSafetyParams: {},
  });

export const mailAccountFunctions: WorkerHandlers<MailAccountFunctions> = {
  getMailConnectionProfiles: async () => ({ result: await dataBase.getMailConnProfQuery() }),
  saveMailConnectionProfile: async (request) => ({ result: await dataBase.saveMailConnProfQuery(request) }),

  deleteMailAccount: async ({ accountId, preserveLocal }) => {
    const title = `Ошибка при удалении аккаунта с ID ${accountId}`;
    const operation = 'Удаление подключения к почтовому аккаунту';
    const { errorMsgs } = await resultOf({ title, service, operation }, async () => {
      // The address has to be read before the deletion, because the log entry below needs it. If
      // the account cannot be read, the deletion is not attempted.
      const { email } = dataBase.getMailAccount(accountId);
      await dataBase.deleteMailAccount(accountId, preserveLocal);
      logger.info(
        failure({
          title: 'Удаление почтового аккаунта',
          text: `Удалён почтовый аккаунт ${email}`,
          service,
          operation: 'Удаление аккаунта',
        }),
      );
    });
    // `resultOf` leaves `errorMsgs` undefined on success, so its absence is what counts as success
    // here.
    return { result: !errorMsgs, errorMsgs };
  },

  connectionMailAccount: async (form) => {
    const { data, errorMsgs } = await resultOf({ service, operation: 'Подключение аккаунта' }, () =>
      tryConnectMailAccount(accountOf(form)),
    );
    // Used if the attempt throws. The caller then gets the same shape as from a finished attempt,
    // with no folders, and the reason in `errorMsgs`.
    const refused = { status: false, defaultFolders: {}, capabilityCreateSpecialUse: false };
    return { result: data ?? refused, errorMsgs };
  },

  createServerSpecialFolders: async (form) => {
    const about = {
      title: 'Не удалось создать папки на почтовом сервере',
      functionName: 'createServerSpecialFolders',
      operation: 'Создание на сервере специальных почтовых папок',
    };
    // A form without chosen folders is treated as an empty selection.
    const create = () => addServerSpecialFolders(accountOf(form), form.mailFolders ?? {});
    return { result: await reporting({ ...about, service }, create) };
  },

  // Brings the special folders in line with the user's choice: first it removes those no longer
  // wanted, then it adds the missing ones. A throw in either step rejects the call, while errors
  // of single folders are collected and returned with the status.
  initDeafaultMailFolders: async ({ accountId, defaultFolders, capabilityCreateSpecialUse, editMode }) => {
    const about = { service, operation: 'Создание папок по умолчанию' };
    const task = {
      title: 'Не удалось создать папки почтового аккаунта',
      functionName: 'initDeafaultMailFolders',
    };
    const { status, errorMessage } = await reporting({ ...task, ...about }, async () => {
      const account = dataBase.getMailAccount(accountId);
      const folders = Object.values(defaultFolders);
      // A folder that is not required but also unchanged is left alone.
      const unwanted = folders.filter(({ required, changed }) => !required && changed);
      // Folders are removed only when an existing account is edited. For a new account `kept`
      // stays undefined and adds no errors below.
      const kept = editMode ? await removeSpecialUseFolders(account, unwanted) : undefined;
      // A required folder is added if it is not enabled yet or its setting has changed. One with
      // `required` and `enabled` true and `changed` false is in neither list, so nothing happens
      // to it.
      const wanted = folders.filter(({ required, enabled, changed }) => required && (!enabled || changed));
      const isForPop3 = account.incomeProtocol === 'pop';
      const made = await addSpecialUseFolders(account, wanted, capabilityCreateSpecialUse, isForPop3);
      // The status is that of the adding step. Errors from the removal come first in the list and
      // do not alter the status.
      return { ...made, errorMessage: [...(kept?.errorMessage ?? []), ...made.errorMessage] };
    });
    const failures = errorMessage.map((record) => ({ ...record, ...about }));
    return { result: status, errorMsgs: reportAll(failures, about) };
  },

  // Tells whether the path can be found. A missing path is a normal answer and gives `false`
  // without an error.
  getFolderStatus: async (path) => {
    const about = { title: 'Не удалось проверить путь', functionName: 'getFolderStatus' };
    const { data = false, errorMsgs } = await resultOf(
      { ...about, service, operation: 'Сортировка писем' },
      async () =>
        // False for a relative path, which could lead to another folder after the next start.
        isAbsolute(path) &&
        stat(path).then(
          () => true,
          (error) => {
            if (isNotFoundError(error)) return false;
            // Other failures, such as denied access, say nothing about whether the path exists.
            // They reach the caller as `false` together with `errorMsgs`.
            throw error;
          },
        ),
    );
    return { result: data, errorMsgs };
  },
};
