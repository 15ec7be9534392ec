import { Archive, FileCheck2, FileOutput, FilePlus, Monitor, Save, Signature, Trash2 } from 'lucide-react';
import { withMail } from '../../../shared/withMail';
import { chooseFiles } from '../../../store/documents/addFiles';
import { documentsActions } from '../../../store/documents/documentsSlice';
import type { ShownDocuments } from '../../../store/documents/lists';
import { openFilesInTab, openSignTab, openVerifyTab } from '../../../store/documents/openTabs';
import { saveShown } from '../../../store/documents/saveShown';
import { documentsOf } from '../../../store/documents/revalidateFiles';
import { selectCanBeRemoved } from '../../../store/documents/verify/selectCanBeRemoved';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectCommandOfTab } from '../../../store/webApi/commandTabs';
import type { DocumentFileEntry } from '../../../types/documents';
import { Toolbar } from '../../common/actions/Toolbar';
import { useTabRoute } from '../../shell/tabPlace';
import { DetailsButton } from '../DetailsButton';
import { SavingIcon } from '../SavingIcon';
import { useChosenFiles, useFileActions, useTickAll } from '../useFileActions';

interface ReverseFilesToolbarProps {
  readonly shown: ShownDocuments;
  readonly addFiles: (files: readonly DocumentFileEntry[]) => void;
}

/** What can be done with the files of a tab that verifies, whether they were brought or taken out of others. */
export function ReverseFilesToolbar({ shown, addFiles }: ReverseFilesToolbarProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const chosen = useChosenFiles(shown);
  const { open, send } = useFileActions(chosen, documentsOf);
  const canBeRemoved = useAppSelector((state) => selectCanBeRemoved(state, route, chosen));
  const isOrdered = useAppSelector((state) => selectCommandOfTab(state, route) !== undefined);
  const isNothingChosen = chosen.length === 0;
  return (
    <Toolbar
      ticks={useTickAll(shown)}
      actions={[
        open,
        {
          text: 'Сохранить',
          icon: (
            <SavingIcon>
              <Save size={18} />
            </SavingIcon>
          ),
          disabled: isNothingChosen,
          entries: [
            {
              text: 'На компьютере',
              icon: <Monitor size={18} />,
              action: () => void dispatch(saveShown(route, chosen, 'folder')),
            },
            {
              text: 'В Архив',
              icon: <Archive size={18} />,
              action: () => void dispatch(saveShown(route, chosen, 'archive')),
            },
          ],
        },
        {
          text: 'Добавить файлы',
          icon: <FilePlus size={18} />,
          // A web service hears the verdict on the files that it has sent, and on no others.
          disabled: isOrdered,
          entries: [
            {
              text: 'С компьютера',
              icon: <Monitor size={18} />,
              action: () => void dispatch(chooseFiles(route)).then(addFiles),
            },
            {
              text: 'Из Архива',
              icon: <Archive size={18} />,
              action: () =>
                dispatch(documentsActions.changeSettingsDocumentsPanel({ showPanel: true, type: 'reverse' })),
            },
          ],
        },
        {
          text: 'Добавить в',
          icon: <FileOutput size={18} />,
          disabled: isNothingChosen,
          entries: [
            {
              text: 'Подпись и шифрование',
              icon: <Signature size={18} />,
              action: () => void dispatch(openFilesInTab(route, chosen, openSignTab)),
            },
            {
              text: 'Проверка и расшифрование',
              icon: <FileCheck2 size={18} />,
              // It checks them itself, and shows what has become of changed ones.
              action: () => dispatch(openVerifyTab({ files: chosen, parentRoute: route })),
            },
          ],
        },
        // The button below has this name, and sends the service what it waits for.
        ...(isOrdered ? [] : withMail(send)),
        {
          text: 'Удалить',
          icon: <Trash2 size={18} />,
          disabled: isOrdered || !canBeRemoved,
          action: () =>
            dispatch(
              documentsActions.removeBranchInTree({ fullRoute: route, branchId: chosen.map(({ id }) => id) }),
            ),
        },
      ]}
    >
      <DetailsButton />
    </Toolbar>
  );
}
