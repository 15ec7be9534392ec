/*
 * Chooses the placeholder for an empty list by the account and the progress of its first fetch.
 */
import { selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { selectIsFirstFetch } from '../../../store/notifications/notificationsSlice';
import { useAppSelector } from '../../../store/state';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';

interface NoLettersProps {
  /** 0 if there is no account. */
  readonly accountId: number;
  readonly isFiltered: boolean;
}

export function NoLetters({ accountId, isFiltered }: NoLettersProps) {
  const account = useAppSelector(selectChosenAccount);
  const isFirstFetch = useAppSelector((state) =>
    selectIsFirstFetch(state, account?.mailAccountConnectionParams.name),
  );
  // The missing account is checked first: `accountId` 0 gives "mailAccount" whatever the fetch
  // does. Otherwise it is "firstMessages" during the first fetch and "messages" after it.
  const tab = !accountId ? 'mailAccount' : isFirstFetch ? 'firstMessages' : 'messages';
  return <EmptyTabPlaceholder tab={tab} isFiltered={isFiltered} />;
}
