import { Archive, Copy, FileCheck2, FileOutput, ScrollText, Signature } from 'lucide-react';
import { withMail } from '../../../shared/withMail';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { isBundled, type ShownDocuments } from '../../../store/documents/lists';
import { openFilesInTab, openSignTab, openVerifyTab } from '../../../store/documents/openTabs';
import type { Run } from '../../../store/documents/run/run';
import { saveShown } from '../../../store/documents/saveShown';
import { documentsOf } from '../../../store/documents/revalidateFiles';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { DocumentFileEntry } from '../../../types/documents';
import type { MenuAction } from '../../common/actions/ActionMenu';
import { Toolbar } from '../../common/actions/Toolbar';
import { useTabRoute } from '../../shell/tabPlace';
import { DetailsButton } from '../DetailsButton';
import { SavingIcon } from '../SavingIcon';
import { useChosenFiles, useFileActions, useTickAll } from '../useFileActions';

interface ResultToolbarProps {
  readonly run: Run;
  readonly shown: ShownDocuments;
  /** The documents of the run that have failed; they stand in the list as well. */
  readonly failed: readonly DocumentFileEntry[];
}

/** What can be done with the results of a run, once it has ended. */
export function ResultToolbar({ run, shown, failed }: ResultToolbarProps) {
  const { state, order } = run;
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const areAllShown = useAppSelector(({ documents }) => Boolean(documents.showAllFiles[route]));
  const areAttorneysShown = useAppSelector(({ documents }) => Boolean(documents.showMCHDFiles[route]));
  const hasTicks = useAppSelector(({ documents }) => Boolean(documents.idsOfCheckedDocuments[route]?.length));
  const chosen = useChosenFiles(shown);
  const { open, send } = useFileActions(chosen, documentsOf);
  const isRunning = state !== 'finished';
  // Whoever has not ticked anything tries all failed documents again.
  const triesAgain = !hasTicks && chosen.some((file) => failed.includes(file));
  const handedOver = triesAgain ? failed : chosen;
  // What was made of the others is in no archive: it goes with this tab.
  const isWithoutArchive =
    state === 'finished' && order.operations.archiving && !run.result.isArchivingSuccessfull;
  const attorneys: MenuAction = {
    text: areAttorneysShown ? 'Скрыть файлы доверенности' : 'Файлы доверенности',
    icon: <ScrollText size={18} />,
    disabled: isRunning,
    action: () => dispatch(documentsActions.setShowMCHDFiles({ fullRoute: route, data: !areAttorneysShown })),
  };
  return (
    <Toolbar
      ticks={useTickAll(shown)}
      actions={[
        { ...open, disabled: open.disabled || isRunning },
        {
          text: 'Сохранить в Архив',
          icon: (
            <SavingIcon>
              <Archive size={18} />
            </SavingIcon>
          ),
          disabled: isRunning || chosen.length === 0,
          action: () => void dispatch(saveShown(route, chosen, 'archive')),
        },
        {
          text: 'Добавить в',
          icon: <FileOutput size={18} />,
          disabled: isRunning || chosen.length === 0,
          entries: [
            {
              text: 'Подпись и шифрование',
              icon: <Signature size={18} />,
              action: () =>
                void dispatch(
                  openFilesInTab(route, triesAgain && isWithoutArchive ? order.files : handedOver, (files) =>
                    openSignTab({ ...files, like: order }),
                  ),
                ),
            },
            {
              text: 'Проверка и расшифрование',
              icon: <FileCheck2 size={18} />,
              // It checks them itself, and shows what has become of changed ones.
              action: () => dispatch(openVerifyTab({ files: handedOver, parentRoute: route })),
            },
          ],
        },
        ...withMail({ ...send, disabled: send.disabled || isRunning }),
        {
          text: areAllShown ? 'Скрыть промежуточные' : 'Промежуточные файлы',
          icon: <Copy size={18} />,
          disabled: isRunning,
          action: () => dispatch(documentsActions.setShowAllFiles({ index: route, data: !areAllShown })),
        },
        ...(order.settings.MCHD && !isBundled(order) ? [attorneys] : []),
      ]}
    >
      <DetailsButton />
    </Toolbar>
  );
}
