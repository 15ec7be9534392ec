/*
 * Draws a button that dispatches readJournal for the tab it stands in and is disabled while the
 * store reports a journal as loading.
 */
import { RefreshCw } from 'lucide-react';
import { readJournal } from '../../store/journal/readJournal';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { AppIconButton } from '../common/actions/AppIconButton';
import { useTabKey } from '../shell/tabPlace';

/** Shown only for the current journal, because archived journals do not change. */
export function JournalRefreshButton() {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const isLoading = useAppSelector(({ logJournal }) => logJournal.isJournalLoading);
  // Stays below the hooks, because React needs them to run in the same order on each render.
  if (index !== '0') return null;
  return (
    <AppIconButton
      title="Обновить"
      icon={<RefreshCw size={18} />}
      disabled={isLoading}
      clickAction={() => dispatch(readJournal(index))}
    />
  );
}
