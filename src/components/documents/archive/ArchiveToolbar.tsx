/*
 * Builds the toolbar above the Archive and the attachments. A selector supplies the documents that
 * the buttons act on, and the same store field of ticked ids feeds the control that ticks
 * everything. Adding files waits for the user's choice and then copies them to the Archive, while
 * deleting first opens a dialog.
 */
import { CirclePlus, FileCheck2, FileOutput, Signature, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { withMail } from '../../../shared/withMail';
import { chooseFiles } from '../../../store/documents/addFiles';
import { copyToArchive } from '../../../store/documents/archive';
import { openChosenFiles } from '../../../store/documents/attachments';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { selectDocumentsForAction, type ShownDocuments } from '../../../store/documents/lists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { DocumentFileEntry } from '../../../types/documents';
import type { MenuAction } from '../../common/actions/ActionMenu';
import type { TickAllProps } from '../../common/actions/TickAll';
import { Toolbar } from '../../common/actions/Toolbar';
import { useValueWhenOpened } from '../../common/dialogs/useValueWhenOpened';
import { useTabRoute } from '../../shell/tabPlace';
import { DetailsButton } from '../DetailsButton';
import { SavingIcon } from '../SavingIcon';
import { useFileActions } from '../useFileActions';
import { DeleteDocumentsDialog } from './DeleteDocumentsDialog';

interface ArchiveToolbarProps {
  /**
   * The listed documents. Their ids are what ticking everything selects.
   */
  readonly shown: ShownDocuments;
  /**
   * Serves only as a fallback for `reveal`, as the other actions use the documents from the store.
   */
  readonly selected: DocumentFileEntry | undefined;
}

/** Buttons for the ticked documents or, if there are none, for the selected one. */
export function ArchiveToolbar({ shown, selected }: ArchiveToolbarProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const areAttachments = useAppSelector(({ documents }) => documents.departmentToDisplay === 'attachments');
  const chosen = useAppSelector(selectDocumentsForAction);
  const { open, send } = useFileActions(chosen);
  // `reveal` prefers a single document. If A and B are ticked and C is the selected row, it gets
  // C; if only A is ticked, it gets A. Without a selected row it gets the chosen documents as they
  // are.
  const { reveal } = useFileActions(chosen.length === 1 || !selected ? chosen : [selected]);
  const [isAsking, setIsAsking] = useState(false);
  // The dialog gets this value instead of `chosen`, which follows the ticks and the selection and
  // may change while the dialog is open.
  const doomed = useValueWhenOpened(chosen, isAsking);

  // Passes on only the paths, in the same form as a drop on the list does.
  const addFiles = async (): Promise<void> => {
    const files = await dispatch(chooseFiles(route));
    await dispatch(copyToArchive(files.map(({ path }) => ({ path }))));
  };

  // Left out of the toolbar for attachments, since it fills the Archive. For the same list,
  // deleting is disabled.
  const add: MenuAction = {
    text: 'Загрузить',
    icon: (
      <SavingIcon>
        <CirclePlus size={18} />
      </SavingIcon>
    ),
    action: () => void addFiles(),
  };
  return (
    <>
      <Toolbar
        ticks={useArchiveTicks(shown)}
        actions={[
          ...(areAttachments ? [] : [add]),
          open,
          {
            text: 'Добавить в',
            icon: <FileOutput size={18} />,
            disabled: chosen.length === 0,
            entries: [
              {
                text: 'Подпись и шифрование',
                icon: <Signature size={18} />,
                action: () => void dispatch(openChosenFiles(route, chosen, 'sign', route)),
              },
              {
                text: 'Проверка и расшифрование',
                icon: <FileCheck2 size={18} />,
                action: () => void dispatch(openChosenFiles(route, chosen, 'verify')),
              },
            ],
          },
          {
            text: 'Удалить',
            icon: <Trash2 size={18} />,
            disabled: chosen.length === 0 || areAttachments,
            // Nothing is deleted here; this only opens the dialog.
            action: () => setIsAsking(true),
          },
          ...withMail(send),
          reveal,
        ]}
      >
        <DetailsButton />
      </Toolbar>
      <DeleteDocumentsDialog isOpen={isAsking} close={() => setIsAsking(false)} documents={doomed} />
    </>
  );
}

/**
 * Although called within the JSX, this is a hook and has to run in each render.
 */
function useArchiveTicks({ ids }: ShownDocuments): TickAllProps {
  const dispatch = useAppDispatch();
  const count = useAppSelector(({ documents }) => documents.idsOfSelectedLocalDocuments.length);
  return {
    count,
    of: ids.length,
    // Replaces all stored ticks rather than adding to them. With 2 of 5 listed documents ticked,
    // ticking everything gives 5 of 5, and unticking gives 0 of 5.
    onChange: (isTicked) => dispatch(documentsActions.addToListOfSelectedLocalDocuments(isTicked ? ids : [])),
  };
}
