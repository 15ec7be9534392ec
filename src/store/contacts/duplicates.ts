import { createSelector } from '@reduxjs/toolkit';
import { AddressBookType } from '../../constants/addressBooks';
import { contactId } from '../../shared/contacts/contactIds';
import { uuidv4 } from '../../shared/uuidv4';
import { loadDuplicates, requestMergeContacts } from '../requests/addressBooks';
import type { AppThunk, RootState } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { userActions } from '../user/userSlice';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';
import type { Duplicates } from './contactsState';
import { reloadLocalGroups, toEntry } from './loadContacts';
import { refreshOpenContactForms } from './contactFormRefresh';

const ROUTE = '/searchDuplicates';

export const selectDuplicates = createSelector(
  [({ contacts }: RootState) => contacts.duplicatesGroup],
  (duplicates): readonly Duplicates[] => duplicates.filter(({ isSkipped }) => !isSkipped),
);

const selectUnmerged = (state: RootState): readonly Duplicates[] =>
  selectDuplicates(state).filter(({ mergedId }) => !mergedId);

/** Opens the tab with the duplicates that were already found. */
export const showDuplicates = () =>
  userActions.createNewTab({ route: ROUTE, label: 'Поиск дубликатов', parentRoute: CONTACTS_ROUTE });

/** Searches for duplicates again, because contacts may have changed. */
export const renewDuplicates = (): AppThunk<Promise<void>> =>
  withFailureNotice(CONTACTS_ROUTE, async (dispatch) => {
    dispatch(contactsActions.renewDuplicates({ groups: await loadDuplicates() }));
  });

/** Searches for local contacts that share an e-mail address, and shows them in a tab. */
export const openDuplicates = (): AppThunk<Promise<void>> =>
  withFailureNotice(CONTACTS_ROUTE, async (dispatch) => {
    dispatch(contactsActions.renewDuplicates({ groups: await loadDuplicates(), isWhole: true }));
    dispatch(showDuplicates());
  });

/** Merges the contacts that share each of these addresses. Returns undefined if every merge has failed. */
const merge = (emails: readonly string[]): AppThunk<Promise<true | undefined>> =>
  withFailureNotice(CONTACTS_ROUTE, async (dispatch, getState) => {
    const wanted = new Set(emails);
    const groups = selectUnmerged(getState()).filter(({ email }) => wanted.has(email));
    const { data, errorMsgs } = await requestMergeContacts(
      groups.map(({ contacts, mainId }) => ({ groupContacts: contacts, mainId })),
    );
    const merged = groups.flatMap((group, index) => {
      const contact = data[index];
      return contact ? [{ group, contact: toEntry(AddressBookType.local, contact) }] : [];
    });
    dispatch(contactsActions.saveMergedContacts(merged));
    const keptInstead = merged.flatMap(({ group, contact }) =>
      group.contacts.map(({ id }) => [contactId(AddressBookType.local, id), contact.id] as const),
    );
    dispatch(refreshOpenContactForms(new Map(keptInstead)));
    if (errorMsgs.length > 0) dispatch(notifyFailure(CONTACTS_ROUTE, errorMsgs));
    // Groups that could not be merged may have changed, so search again.
    if (merged.length < groups.length) await dispatch(renewDuplicates());
    return errorMsgs.length < groups.length || undefined;
  });

/** Merges the contacts that share each of these e-mail addresses. */
export const mergeDuplicates =
  (emails: readonly string[]): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(merge(emails));
    // Merged contacts may have moved to a group of one of their duplicates.
    await dispatch(reloadLocalGroups());
  };

const GROUPS_AT_ONCE = 50;

/**
 * Merges all groups of duplicates that are listed now, until the tab is closed. Groups that join the list later are left out,
 * because the user has not seen them.
 */
export const mergeAllDuplicates = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  const run = uuidv4();
  const isGoingOn = (): boolean => getState().contacts.mergeRun === run;
  const emails = selectUnmerged(getState()).map(({ email }) => email);
  dispatch(contactsActions.setMergeRun(run));
  for (let start = 0; start < emails.length && isGoingOn(); start += GROUPS_AT_ONCE)
    if (!(await dispatch(merge(emails.slice(start, start + GROUPS_AT_ONCE))))) break;
  await dispatch(reloadLocalGroups());
  if (isGoingOn()) dispatch(contactsActions.setMergeRun(undefined));
};

/** Stops `mergeAllDuplicates`. Contacts that are already merged stay so. */
export const stopMerging = () => contactsActions.setMergeRun(undefined);
