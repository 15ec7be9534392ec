import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { MailingSettings, MailProcessingRule } from '../../../types/mailRules';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import type { Notice } from '../../user/userState';
import { changeAccount } from './changeAccount';
import { readMailAccounts } from './loadMailAccounts';
import { selectAccount } from './mailAccountsSlice';

type Change<Item> = (list: readonly Item[]) => readonly Item[];

interface ListPlace<Item> {
  readonly read: (account: MailAccountRecord) => readonly Item[];
  readonly put: (account: MailAccountRecord, list: readonly Item[]) => MailAccountRecord;
  /** Stores the list. Returns or throws the reason if that fails. */
  readonly write: (accountId: number, list: readonly Item[]) => Promise<ErrorMsg | undefined>;
}

/**
 * Applies `change` to the shown list at once, and to the stored list after earlier saves of the account. The stored list is read
 * again for that, so that changes which the window does not show yet are not overwritten.
 */
const saveList =
  <Item>({ read, put, write }: ListPlace<Item>) =>
  (route: string, accountId: number, change: Change<Item>): AppThunk<Promise<boolean>> =>
  (dispatch) =>
    dispatch(
      changeAccount(
        accountId,
        (account) => put(account, change(read(account))),
        async () => {
          try {
            const account = (await readMailAccounts()).find(({ id }) => id === accountId);
            const refusal = account && (await write(accountId, change(read(account))));
            if (refusal) dispatch(notifyFailure(route, [refusal]));
            return account !== undefined && !refusal;
          } catch (error) {
            dispatch(notifyFailure(route, error));
            return false;
          }
        },
      ),
    );

/** Changes the rules for incoming letters. Failures are reported in the tab of `route`. */
export const saveRules = saveList<MailProcessingRule>({
  read: ({ mailProcessingRules = [] }) => mailProcessingRules,
  put: (account, mailProcessingRules) => ({ ...account, mailProcessingRules }),
  write: async (accountId, rules) => {
    await invokeBackend('saveMailProcessingRules', { accountId, rules });
    return undefined;
  },
});

/** Changes the automatic mailings of files. Failures are reported in the tab of `route`. */
export const saveMailings = saveList<MailingSettings>({
  read: ({ mailAccountMailings = [] }) => mailAccountMailings,
  put: (account, mailAccountMailings) => ({ ...account, mailAccountMailings }),
  write: (accountId, mailingSettings) => invokeBackend('saveMailingSettings', { accountId, mailingSettings }),
});

/** Sets `error` for the items named by `errors` and clears it for all others. Returns the same list if nothing changes. */
const withMarks =
  <Item extends { readonly id: string; readonly error?: boolean }>(
    errors: readonly Notice[],
    idOf: (error: Notice) => string | number | undefined,
  ): Change<Item> =>
  (list) => {
    const failed = new Set(errors.map((error) => String(idOf(error))));
    const isRight = ({ id, error = false }: Item): boolean => error === failed.has(id);
    return list.every(isRight)
      ? list
      : list.map((item) => (isRight(item) ? item : { ...item, error: failed.has(item.id) }));
  };

export const markFailedRules =
  (route: string, accountId: number): AppThunk =>
  (dispatch, getState) => {
    const rules = selectAccount(getState(), accountId)?.mailProcessingRules ?? [];
    const mark = withMarks<MailProcessingRule>(getState().user.ruleErrors, ({ idRule }) => idRule);
    if (mark(rules) !== rules) void dispatch(saveRules(route, accountId, mark));
  };

export const markFailedMailings =
  (route: string, accountId: number): AppThunk =>
  (dispatch, getState) => {
    const mailings = selectAccount(getState(), accountId)?.mailAccountMailings ?? [];
    const mark = withMarks<MailingSettings>(getState().user.mailingErrors, ({ idMailing }) => idMailing);
    if (mark(mailings) !== mailings) void dispatch(saveMailings(route, accountId, mark));
  };
