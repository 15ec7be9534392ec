import type { MailAccountRecord } from '../../../types/mailAccount';
import type { AppThunk } from '../../state';
import { readMailAccounts } from './loadMailAccounts';
import { mailAccountsActions } from './mailAccountsSlice';

/** The last change of each account that is being stored. They go one after another, so that the newest wins. */
const saving = new Map<number, Promise<unknown>>();

/** Resolves when all changes of the account so far have been stored, or refused. */
export const whenSaved = async (id: number): Promise<void> => void (await saving.get(id));

export const whenAllSaved = (): Promise<unknown> => Promise.all(saving.values());

export const isBeingSaved = (id: number): boolean => saving.has(id);

/**
 * Shows a change of an account at once and lets `store` keep it, after all changes before it. Once nothing more is waiting the
 * window shows what is stored: the account as it was, if the change was refused. `store` tells of failures and never rejects.
 */
export const changeAccount =
  <T>(
    id: number,
    change: (account: MailAccountRecord) => MailAccountRecord,
    store: AppThunk<Promise<T>>,
  ): AppThunk<Promise<T>> =>
  async (dispatch) => {
    dispatch(replaceAccount(id, change));
    const turn = (saving.get(id) ?? Promise.resolve()).then(() => dispatch(store));
    saving.set(id, turn);
    const result = await turn;
    if (saving.get(id) === turn) await dispatch(showStored(id, turn));
    return result;
  };

/** Other accounts stay as they are shown: their own changes may be on their way. */
const replaceAccount =
  (id: number, change: (account: MailAccountRecord) => MailAccountRecord): AppThunk =>
  (dispatch, getState) => {
    const { mailAccounts } = getState().mailAccounts;
    const changed = mailAccounts.map((one) => (one.id === id ? change(one) : one));
    dispatch(mailAccountsActions.saveMailAccount(changed));
  };

/** Unless somebody has begun to save the next change, which this would hide for a moment. */
const showStored =
  (id: number, turn: Promise<unknown>): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const accounts = await readMailAccounts().catch(() => undefined);
    if (saving.get(id) !== turn) return;
    saving.delete(id);
    const stored = accounts?.find((one) => one.id === id);
    if (stored) dispatch(replaceAccount(id, () => stored));
  };
