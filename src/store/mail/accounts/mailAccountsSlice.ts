import { createSlice } from '@reduxjs/toolkit';
import { isSameInStore } from '../../../shared/certificates/certificateLists';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { ProfileChanges } from '../../../types/mailResults';
import type { PkiItem } from '../../../types/pkiItem';
import { certificateRemoved } from '../../certificateRemoved';
import { reducerOf as by } from '../../reducerOf';
import { setterOf } from '../../setterOf';

declare module '../../state' {
  interface RootState {
    readonly mailAccounts: MailAccountsState;
  }
}

export interface MailAccountsState {
  mailAccounts: readonly MailAccountRecord[];
  /** Id of the account on the mail screen; 0 if there is none. */
  choosedMailAccountId: number;
}

const initialState: MailAccountsState = {
  mailAccounts: [],
  choosedMailAccountId: 0,
};

type State = MailAccountsState;

const set = setterOf<State>();

/** Updates how often in a row each of the given accounts could not be reached. */
const countErrors = (next: (count: number) => number) =>
  by((state: State, changes: readonly Pick<ProfileChanges, 'accountId'>[]) => {
    const concerned = new Set(changes.map(({ accountId }) => accountId));
    state.mailAccounts = state.mailAccounts.map((account) => {
      if (!concerned.has(account.id ?? 0)) return account;
      const { mailAccountConnectionParams: params } = account;
      const errorCount = next(params.errorCount ?? 0);
      return { ...account, mailAccountConnectionParams: { ...params, errorCount } };
    });
  });

/** Takes the removed certificate out of the account, in the window only. `forgetAccountCertificates` updates the database. */
const without =
  (removed: PkiItem) =>
  (account: MailAccountRecord): MailAccountRecord => {
    const { certificate: own, ...others } = account.mailAccountSafetyParams;
    const isGone = own && isSameInStore(own, removed);
    return isGone ? { ...account, mailAccountSafetyParams: others } : account;
  };

export const mailAccountsSlice = createSlice({
  name: 'mailAccountsSlice',
  reducerPath: 'mailAccounts',
  initialState,
  reducers: {
    saveMailAccount: set('mailAccounts'),
    saveChoosedMailAccountId: set('choosedMailAccountId'),
    setNewErrorsCount: countErrors((count) => count + 1),
    resetErrorsCount: countErrors(() => 0),
  },
  extraReducers: (builder) =>
    builder.addCase(
      certificateRemoved,
      by((state: State, certificate: PkiItem) => {
        state.mailAccounts = state.mailAccounts.map(without(certificate));
      }),
    ),
});

export const mailAccountsActions = mailAccountsSlice.actions;

interface AccountsPart {
  readonly mailAccounts: State;
}

export const selectAccount = ({ mailAccounts }: AccountsPart, id: number): MailAccountRecord | undefined =>
  mailAccounts.mailAccounts.find((account) => account.id === id);

export const selectAccountByAddress = (
  { mailAccounts }: AccountsPart,
  address: string,
): MailAccountRecord | undefined =>
  mailAccounts.mailAccounts.find(
    ({ mailAccountConnectionParams: { mail } }) => mail.toLowerCase() === address.toLowerCase(),
  );

/** The account of the mail screen. */
export const selectChosenAccount = (state: AccountsPart): MailAccountRecord | undefined =>
  selectAccount(state, state.mailAccounts.choosedMailAccountId);

/**
 * Whether reports (delivery and read receipts) have a list of their own. Grouped letters need one, because reports belong to no
 * conversation.
 */
export function selectAreReportsApart(state: AccountsPart): boolean {
  const { hideReports, lettersGrouping } = selectChosenAccount(state)?.mailAccountCommonParams ?? {};
  return Boolean(hideReports || lettersGrouping);
}
