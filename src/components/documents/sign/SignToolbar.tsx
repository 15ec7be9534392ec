/*
 * Builds the buttons above the file list of a signing tab. Opening, revealing and ticking come
 * from the shared hooks, and the actions that change the list are added here. If a web service has
 * sent the files, opening is the only action left.
 */
import { Archive, FilePlus, Trash2 } from 'lucide-react';
import { chooseFiles } from '../../../store/documents/addFiles';
import { documentsActions } from '../../../store/documents/documentsSlice';
import type { ShownDocuments } from '../../../store/documents/lists';
import { useAppDispatch } from '../../../store/state';
import type { DocumentFileEntry } from '../../../types/documents';
import { Toolbar } from '../../common/actions/Toolbar';
import { useTabRoute } from '../../shell/tabPlace';
import { DetailsButton } from '../DetailsButton';
import { useChosenFiles, useFileActions, useTickAll } from '../useFileActions';

interface SignToolbarProps {
  readonly shown: ShownDocuments;
  readonly addFiles: (files: readonly DocumentFileEntry[]) => void;
  /** A web service has sent the files, so the user cannot add or remove any. */
  readonly isOrdered: boolean;
}

export function SignToolbar({ shown, addFiles, isOrdered }: SignToolbarProps) {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  // The ticked files or else the selected one, so the delete button also works without any ticks.
  const chosen = useChosenFiles(shown);
  const { open, reveal } = useFileActions(chosen);
  const ticks = useTickAll(shown);
  const actions = isOrdered
    ? [open]
    : [
        open,
        reveal,
        {
          text: 'Добавить файл',
          icon: <FilePlus size={18} />,
          // The picker is asynchronous, and its result is handed to `addFiles` of the screen.
          // `void` marks that nobody waits for the promise.
          action: () => void dispatch(chooseFiles(fullRoute)).then(addFiles),
        },
        {
          text: 'Из Архива',
          icon: <Archive size={18} />,
          // Only opens the panel for choosing archived documents; `type` tells it which kind of
          // tab asked. No file is added at this point.
          action: () =>
            dispatch(documentsActions.changeSettingsDocumentsPanel({ showPanel: true, type: 'sign' })),
        },
        {
          text: 'Удалить',
          icon: <Trash2 size={18} />,
          disabled: chosen.length === 0,
          // The payload carries the route but no ids, so the reducer itself must work out from the
          // state which files to delete. `chosen` here only decides whether the button is enabled.
          action: () => dispatch(documentsActions.deleteUploadedForProcessFiles({ fullRoute })),
        },
      ];
  return (
    <Toolbar ticks={ticks} actions={actions}>
      <DetailsButton />
    </Toolbar>
  );
}
