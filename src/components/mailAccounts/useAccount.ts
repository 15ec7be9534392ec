/*
 * Connects a settings tab to the store: the account is read from there, and `save` is bound to its
 * id and the route of the tab.
 */
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { saveMailAccountSettings } from '../../store/mail/accounts/saveMailAccountSettings';
import type { AccountChanges } from '../../store/mail/accounts/withChanges';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { useTabRoute } from '../shell/tabPlace';

/** Returns the account whose settings a tab shows, and a function that stores changes. */
export function useAccount(accountId: number) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // The `!` only satisfies the compiler. Callers must use this hook only while the account exists.
  const account = useAppSelector((state) => selectAccount(state, accountId))!;
  const save = (changes: AccountChanges): Promise<boolean> =>
    dispatch(saveMailAccountSettings(route, accountId, changes));
  return { account, save };
}
