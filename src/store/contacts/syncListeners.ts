/*
 * Turns pushed sync results into store updates and background reloads. The thunks return without
 * waiting for the reloads they start, and they reload contacts only when the results call for it.
 */
import type { ContactPushes } from '../../types/messages';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import {
  reloadCardDavAccounts,
  reloadCardDavContacts,
  reloadLdapBooks,
  reloadLdapContacts,
} from './loadContacts';

/** Listeners for the results of the backend worker's automatic downloads. */

export const handleCardDavSyncResults =
  (results: ContactPushes['autoSyncCardDav']): AppThunk =>
  (dispatch) => {
    // A result without an error adds nothing, so one notice covers the errors of all accounts.
    const errors = results.flatMap(({ error }) => error ?? []);
    if (errors.length > 0) dispatch(notifyFailure(CONTACTS_ROUTE, errors));
    // Reload `syncFailed`, which tells whether the last download of an account succeeded.
    if (results.length > 0) void dispatch(reloadCardDavAccounts());
    if (results.some(({ changedAddressBooks }) => changedAddressBooks.length > 0))
      void dispatch(reloadCardDavContacts());
  };

export const handleLdapSyncResults =
  ({
    accountSyncFails: fails = [],
    accountSyncSuccess: successes = [],
  }: ContactPushes['autoSyncLdap']): AppThunk =>
  (dispatch) => {
    // This runs before the early return, so failures are recorded even when no directory
    // succeeded. With no successes, the stored books and contacts are not read again.
    dispatch(contactsActions.updateSyncFailedStatus({ fails, successes }));
    if (successes.length === 0) return;
    void dispatch(reloadLdapBooks());
    void dispatch(reloadLdapContacts());
  };
