import { Archive, Copy, FileCheck2, FileOutput, ScrollText, Signature } from 'lucide-react';
import { withMail } from '../../../shared/withMail';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { isBundled, powerOfAttorneyFor, type ShownDocuments } from '../../../store/documents/lists';
import { openFilesInTab, openSignTab, openVerifyTab } from '../../../store/documents/openTabs';
import type { Run } from '../../../store/documents/run/run';
import { saveListedFiles } from '../../../store/documents/saveListedFiles';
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
  /** The documents that have failed. They are listed below the results. */
  readonly failed: readonly DocumentFileEntry[];
}

/** Buttons for the results of a run, enabled once it has ended. */
export function ResultToolbar({ run, shown, failed }: ResultToolbarProps) {
  const { state, order } = run;
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const areAllShown = useAppSelector(({ documents }) => Boolean(documents.showAllFiles[route]));
  const areAttorneysShown = useAppSelector(({ documents }) => Boolean(documents.showMCHDFiles[route]));
  const hasTicks = useAppSelector(({ documents }) => Boolean(documents.idsOfCheckedDocuments[route]?.length));
  const chosen = useChosenFiles(shown);
  const { open } = useFileActions(chosen);
  const results = useAppSelector(({ documents }) => documents.processedFiles[route]);
  const powerOfAttorney = powerOfAttorneyFor(chosen, order, results);
  const { send } = useFileActions(
    // The chosen files may contain several copies of the power of attorney, but only one is sent.
    powerOfAttorney.length > 0 ? chosen.filter(({ isMCHD }) => !isMCHD) : chosen,
    async (files) => [...(await documentsOf(files)), ...powerOfAttorney],
  );
  const isRunning = state !== 'finished';
  // If nothing is ticked and the selected document has failed, all failed documents are tried again.
  const triesAgain = !hasTicks && chosen.some((file) => failed.includes(file));
  const handedOver = triesAgain ? failed : chosen;
  // If archiving has failed, all documents are tried again, because their intermediate results are deleted with this tab.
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
          action: () => void dispatch(saveListedFiles(route, chosen, 'archive')),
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
              // Unlike `openFilesInTab`, this does not look for changed files first, because the new tab checks all files itself.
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
