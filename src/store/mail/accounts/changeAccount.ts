import type { MailAccountRecord } from '../../../types/mailAccount';
import type { AppThunk } from '../../state';
import { readMailAccounts } from './loadMailAccounts';
import { mailAccountsActions } from './mailAccountsSlice';

/** The last pending save of each account. Saves run one after another, so that the newest change wins. */
const saving = new Map<number, Promise<unknown>>();

/** Resolves when all pending changes of the account are stored or have failed. */
export const whenSaved = async (id: number): Promise<void> => void (await saving.get(id));

export const whenAllSaved = (): Promise<unknown> => Promise.all(saving.values());

export const isBeingSaved = (id: number): boolean => saving.has(id);

/**
 * Shows a change of an account at once and queues `store`, which saves it, reports failures itself and never rejects. After the
 * last queued save the window shows the stored account, so a failed change disappears.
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

/** Replaces only this account, because the others may show changes that are not stored yet. */
const replaceAccount =
  (id: number, change: (account: MailAccountRecord) => MailAccountRecord): AppThunk =>
  (dispatch, getState) => {
    const { mailAccounts } = getState().mailAccounts;
    const changed = mailAccounts.map((one) => (one.id === id ? change(one) : one));
    dispatch(mailAccountsActions.saveMailAccount(changed));
  };

/** Shows the stored account, unless a newer change is being saved, which would disappear from the window for a moment. */
const showStored =
  (id: number, turn: Promise<unknown>): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const accounts = await readMailAccounts().catch(() => undefined);
    if (saving.get(id) !== turn) return;
    saving.delete(id);
    const stored = accounts?.find((one) => one.id === id);
    if (stored) dispatch(replaceAccount(id, () => stored));
  };
