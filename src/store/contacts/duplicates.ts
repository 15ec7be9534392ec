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
import { renewForms } from './contactFormRefresh';

const ROUTE = '/searchDuplicates';

/** Those that the user has not passed over. */
export const selectDuplicates = createSelector(
  [({ contacts }: RootState) => contacts.duplicatesGroup],
  (duplicates): readonly Duplicates[] => duplicates.filter(({ isSkipped }) => !isSkipped),
);

const selectUnmerged = (state: RootState): readonly Duplicates[] =>
  selectDuplicates(state).filter(({ mergedId }) => !mergedId);

/** Shows the groups of duplicates that are known. */
export const showDuplicates = () =>
  userActions.createNewTab({ route: ROUTE, label: 'Поиск дубликатов', parentRoute: CONTACTS_ROUTE });

/** Contacts may have been changed since they were found. */
export const renewDuplicates = (): AppThunk<Promise<void>> =>
  withFailureNotice(CONTACTS_ROUTE, async (dispatch) => {
    dispatch(contactsActions.renewDuplicates({ groups: await loadDuplicates() }));
  });

/** Looks for local contacts that share an e-mail address. */
export const openDuplicates = (): AppThunk<Promise<void>> =>
  withFailureNotice(CONTACTS_ROUTE, async (dispatch) => {
    dispatch(contactsActions.renewDuplicates({ groups: await loadDuplicates(), isWhole: true }));
    dispatch(showDuplicates());
  });

/** Nothing comes back when none could be joined. */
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
    dispatch(renewForms(new Map(keptInstead)));
    if (errorMsgs.length > 0) dispatch(notifyFailure(CONTACTS_ROUTE, errorMsgs));
    // Contacts that have been changed meanwhile are shown as they are now.
    if (merged.length < groups.length) await dispatch(renewDuplicates());
    return errorMsgs.length < groups.length || undefined;
  });

/** Joins the contacts that share these addresses. */
export const mergeDuplicates =
  (emails: readonly string[]): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(merge(emails));
    // Some have come into the group of whom they were joined with.
    await dispatch(reloadLocalGroups());
  };

const GROUPS_AT_ONCE = 50;

/** Joins all that the list shows now, until they are done or the tab is closed. Whoever joins it later was never looked at. */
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

/** What was merged by then stays so. */
export const stopMerging = () => contactsActions.setMergeRun(undefined);
