/*
 * Builds the toolbar of a verification tab from the shared file actions and from menus for saving,
 * adding and passing files on to other tabs. All actions work on the same `chosen` list, and the
 * store does the work through thunks and reducers that get the route of the tab. Two conditions
 * shape the buttons: whether anything is chosen, and whether a web service ordered the check,
 * which blocks adding, deleting and sending by mail.
 */
import { Archive, FileCheck2, FileOutput, FilePlus, Monitor, Save, Signature, Trash2 } from 'lucide-react';
import { withMail } from '../../../shared/withMail';
import { chooseFiles } from '../../../store/documents/addFiles';
import { documentsActions } from '../../../store/documents/documentsSlice';
import type { ShownDocuments } from '../../../store/documents/lists';
import { openFilesInTab, openSignTab, openVerifyTab } from '../../../store/documents/openTabs';
import { saveListedFiles } from '../../../store/documents/saveListedFiles';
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

/**
 * `shown` determines the ticks and the chosen files, while `addFiles` belongs to the screen, so
 * files from the picker are added in the same way as dropped ones.
 */
interface ReverseFilesToolbarProps {
  readonly shown: ShownDocuments;
  readonly addFiles: (files: readonly DocumentFileEntry[]) => void;
}

/** Buttons for the files of a verification tab, including those that were extracted from other files. */
export function ReverseFilesToolbar({ shown, addFiles }: ReverseFilesToolbarProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const chosen = useChosenFiles(shown);
  // `documentsOf` makes sending take along the documents that belong to detached signatures, so
  // that the recipient can check them. `reveal` is not taken, so this toolbar has no button for
  // showing a file in its folder.
  const { open, send } = useFileActions(chosen, documentsOf);
  // Removal depends on the state of the tree as well as on the choice, so the selector gets the
  // whole `chosen` list and gives one answer for all of it.
  const canBeRemoved = useAppSelector((state) => selectCanBeRemoved(state, route, chosen));
  const isOrdered = useAppSelector((state) => selectCommandOfTab(state, route) !== undefined);
  // Disables saving and passing on as whole menus. The delete button does not use it and follows
  // `canBeRemoved` instead.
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
              // Both saving entries call the same thunk and differ only in the last argument,
              // which names the destination.
              action: () => void dispatch(saveListedFiles(route, chosen, 'folder')),
            },
            {
              text: 'В Архив',
              icon: <Archive size={18} />,
              action: () => void dispatch(saveListedFiles(route, chosen, 'archive')),
            },
          ],
        },
        {
          text: 'Добавить файлы',
          icon: <FilePlus size={18} />,
          // A web service gets verdicts only on the files that it has sent, so no others can be added.
          disabled: isOrdered,
          entries: [
            {
              text: 'С компьютера',
              icon: <Monitor size={18} />,
              // Resolves after the user has finished with the picker; only then does `addFiles`
              // get the files.
              action: () => void dispatch(chooseFiles(route)).then(addFiles),
            },
            {
              text: 'Из Архива',
              icon: <Archive size={18} />,
              // Opens the documents panel with the type `reverse`, whereas the toolbar of the
              // signing tab passes `sign`. The files are chosen there later.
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
              // The opener is passed as a function, so `openFilesInTab` can deal with the files
              // before the new tab is opened.
              action: () => void dispatch(openFilesInTab(route, chosen, openSignTab)),
            },
            {
              text: 'Проверка и расшифрование',
              icon: <FileCheck2 size={18} />,
              // Unlike `openFilesInTab`, this does not look for changed files first, because the new tab checks all files itself.
              action: () => dispatch(openVerifyTab({ files: chosen, parentRoute: route })),
            },
          ],
        },
        // For a web service, the button "Отправить" below the list sends the verdicts, so no other button may have this name.
        ...(isOrdered ? [] : withMail(send)),
        {
          text: 'Удалить',
          icon: <Trash2 size={18} />,
          disabled: isOrdered || !canBeRemoved,
          // `branchId` takes a list despite its singular name, so all chosen branches go in one
          // action and not in one action for each file.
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
