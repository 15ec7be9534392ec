/*
 * Describes partial changes to an account and merges them into a full record without modifying
 * either.
 */
import type { MailAccountRecord } from '../../../types/mailAccount';

type Fields<Group extends keyof MailAccountRecord> = Partial<NonNullable<MailAccountRecord[Group]>>;

/** Changes made in a settings form: only the changed fields, but all mail signatures if one of them has changed. */
export interface AccountChanges extends Pick<MailAccountRecord, 'mailAccountSignParams'> {
  readonly mailAccountConnectionParams?: Fields<'mailAccountConnectionParams'>;
  readonly mailAccountSafetyParams?: Fields<'mailAccountSafetyParams'>;
  readonly mailAccountCommonParams?: Fields<'mailAccountCommonParams'>;
}

/**
 * Groups merge one level deep: `{ certificate: {} }` replaces the whole certificate but keeps
 * `addElectronicSign`. Signatures are replaced as a list, so an empty list removes them all, while
 * leaving the field out keeps them.
 */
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
