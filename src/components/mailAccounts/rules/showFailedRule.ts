import { editMailAccount, AccountPage } from '../../../store/mail/accounts/editMailAccount';
import { selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import type { AppThunk } from '../../../store/state';

/**
 * Opens the rules of the account whose rule was the last to fail. If that rule is deleted, opens those of the selected account.
 */
export const showFailedRule = (): AppThunk => (dispatch, getState) => {
  const state = getState();
  const failed = String(state.user.ruleErrors[0]?.idRule);
  const owner = state.mailAccounts.mailAccounts.find(({ mailProcessingRules = [] }) =>
    mailProcessingRules.some(({ id }) => id === failed),
  );
  const account = owner ?? selectChosenAccount(state);
  if (account) dispatch(editMailAccount(account, { index: AccountPage.rules }));
};
