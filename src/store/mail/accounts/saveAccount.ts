import type { MailAccountRecord } from '../../../types/mailAccount';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { mailAccountsActions } from './mailAccountsSlice';

type Change = (account: MailAccountRecord) => MailAccountRecord;

/** The last save of each account. They go one after another, so that the newest record wins. */
const saving = new Map<number, Promise<unknown>>();

/**
 * Changes a stored account, in the store and in the window; rejects with the error records when it could not be stored. The
 * change is applied to the newest record: two forms that save at once lose nothing of one another.
 */
export const saveAccount =
  (id: number, change: Change): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const save = async (): Promise<void> => {
      const account = getState().mailAccounts.mailAccounts.find((one) => one.id === id);
      if (!account) return;
      const changed = change(account);
      await invokeBackend('saveMailConnectionProfile', { connectionParams: changed, editMode: true });
      const accounts = getState().mailAccounts.mailAccounts;
      dispatch(mailAccountsActions.saveMailAccount(accounts.map((one) => (one.id === id ? changed : one))));
    };
    const turn = (saving.get(id) ?? Promise.resolve()).then(save);
    saving.set(
      id,
      turn.catch(() => {}),
    );
    await turn;
  };
