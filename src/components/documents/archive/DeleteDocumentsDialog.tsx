/*
 * Asks the user to confirm before the given documents are deleted from the archive for good.
 * Cancelling only calls `close`, while confirming dispatches the deletion of the whole list.
 */
import { deleteFromArchive } from '../../../store/documents/archive';
import { useAppDispatch } from '../../../store/state';
import type { DocumentFileEntry } from '../../../types/documents';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { focusList } from '../../common/keyboard/focusList';
import { FileName } from '../../common/text/FileName';

interface DeleteDocumentsDialogProps {
  readonly isOpen: boolean;
  readonly close: () => void;
  readonly documents: readonly DocumentFileEntry[];
}

export function DeleteDocumentsDialog({ isOpen, close, documents }: DeleteDocumentsDialogProps) {
  const dispatch = useAppDispatch();
  // The second entry only shows whether there are several documents. One document is named in the
  // question, two or more give the general wording plus a line with their number, and an empty
  // list gives the general wording alone.
  const [first, second] = documents;
  return (
    <ConfirmDialog
      showDialog={isOpen}
      closeDialog={close}
      title="Удаление документов"
      messages={[
        <>
          {'Вы действительно хотите безвозвратно удалить '}
          {second || !first ? 'выбранные документы' : <FileName name={first.name} />}
          {' с вашего компьютера ?'}
        </>,
        ...(second ? [`Документов: ${documents.length.toLocaleString('ru')}`] : []),
      ]}
      failureText="Отмена"
      failureAction={close}
      successText="Удалить"
      successAction={() => {
        // Not awaited, so `focusList` runs at once.
        void dispatch(deleteFromArchive(documents));
        focusList('Архив');
      }}
    />
  );
}
