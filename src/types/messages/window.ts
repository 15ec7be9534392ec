import type { ErrorMsg } from '../errors';
import type { SyncNotice } from '../syncProgress';

export interface WindowPushes {
  /** The progress of a synchronisation, at most every 150 ms. */
  appNotification: SyncNotice;
  /** Each names the mailing, or the rule for incoming mail, that failed. */
  autoMailingErrors: readonly (ErrorMsg & { readonly idMailing?: string | number })[];
  ruleErrors: readonly (ErrorMsg & { readonly idRule?: string | number })[];
}
