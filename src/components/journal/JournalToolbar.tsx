import { Archive, FolderSearch, PanelRight, Save, Settings2 } from 'lucide-react';
import { filterJournalEntries } from '../../store/journal/filterJournalEntries';
import { openJournalArchive, saveChosenJournalEntries } from '../../store/journal/journalFiles';
import { openJournalSettings } from '../../store/journal/journalSettings';
import { journalActions } from '../../store/journal/journalSlice';
import { revealInFolder } from '../../store/requests/revealInFolder';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { AppIconButton } from '../common/AppIconButton';
import { Toolbar } from '../common/Toolbar';
import { useTabKey } from '../shell/tabPlace';

export function JournalToolbar() {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const { ids } = useAppSelector((state) => filterJournalEntries(state, index));
  const tickedCount = useAppSelector(({ logJournal }) => logJournal.checkedEntriesIds[index]?.length ?? 0);
  const journalPath = useAppSelector(({ logJournal }) => logJournal.journal[index]?.journalPath);
  const isLoading = useAppSelector(({ logJournal }) => logJournal.isJournalLoading);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  const isCurrent = index === '0';

  const save = {
    text: 'Сохранить',
    icon: <Save size={18} />,
    disabled: ids.length === 0,
    action: () => dispatch(saveChosenJournalEntries(index, false)),
  };
  const settings = {
    text: 'Параметры журнала',
    icon: <Settings2 size={18} />,
    action: () => dispatch(openJournalSettings()),
  };
  const openArchive = {
    text: 'Загрузить архив',
    icon: <Archive size={18} />,
    disabled: isLoading,
    action: () => dispatch(openJournalArchive()),
  };
  const reveal = {
    text: 'Показать в папке',
    icon: <FolderSearch size={18} />,
    disabled: !journalPath,
    action: () => dispatch(revealInFolder(journalPath!)),
  };
  return (
    <Toolbar
      ticks={{
        count: tickedCount,
        of: ids.length,
        onChange: (isTicked) =>
          dispatch(
            isTicked
              ? journalActions.addToListOfCheckedEntries({ index, id: ids })
              : journalActions.removeFromListOfCheckedEntries({ index, id: 'all' }),
          ),
      }}
      actions={isCurrent ? [save, settings] : [save]}
      more={isCurrent ? [openArchive, reveal] : []}
    >
      <AppIconButton
        title="Просмотр"
        icon={<PanelRight />}
        disabled={ids.length === 0}
        isOn={isPanelShown}
        clickAction={() => dispatch(userActions.setShowRightPanel(!isPanelShown))}
      />
    </Toolbar>
  );
}
