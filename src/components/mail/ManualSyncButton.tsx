import { RefreshCw } from 'lucide-react';
import { selectChosenAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { fetchMail } from '../../store/mail/folders/synchronise';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { AppIconButton } from '../common/actions/AppIconButton';
import { selectHasMail } from './hasMail';

/**
 * Button that fetches mail. Its icon turns during syncs, also in the background. A quick background sync turns it only if there
 * are new letters.
 */
export function ManualSyncButton() {
  const dispatch = useAppDispatch();
  const hasMail = useAppSelector(selectHasMail);
  const account = useAppSelector(selectChosenAccount);
  const isBusy = useAppSelector(
    ({ messages, notifications }) =>
      messages.manualSyncInProgress || notifications.currentNotification !== '',
  );
  if (!hasMail) return null;
  return (
    <AppIconButton
      title="Получить письма"
      icon={<RefreshCw size={18} className={isBusy ? 'turning' : undefined} />}
      disabled={!account}
      clickAction={() => void dispatch(fetchMail())}
    />
  );
}
