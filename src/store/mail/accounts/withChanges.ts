import type { MailAccountRecord } from '../../../types/mailAccount';

type Fields<Group extends keyof MailAccountRecord> = Partial<NonNullable<MailAccountRecord[Group]>>;

/** What a form has changed of an account: single fields, but signatures as a whole. */
export interface AccountChanges extends Pick<MailAccountRecord, 'mailAccountSignParams'> {
  readonly mailAccountConnectionParams?: Fields<'mailAccountConnectionParams'>;
  readonly mailAccountSafetyParams?: Fields<'mailAccountSafetyParams'>;
  readonly mailAccountCommonParams?: Fields<'mailAccountCommonParams'>;
}

/** What other forms have changed meanwhile stays. */
export const withChanges = (account: MailAccountRecord, changes: AccountChanges): MailAccountRecord => ({
  ...account,
  mailAccountConnectionParams: {
    ...account.mailAccountConnectionParams,
    ...changes.mailAccountConnectionParams,
  },
  mailAccountSafetyParams: { ...account.mailAccountSafetyParams, ...changes.mailAccountSafetyParams },
  mailAccountCommonParams: { ...account.mailAccountCommonParams, ...changes.mailAccountCommonParams },
  mailAccountSignParams: changes.mailAccountSignParams ?? account.mailAccountSignParams,
});
