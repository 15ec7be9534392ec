/*
 * Runs the import of contacts from a vCard file as a dialog with two pages: one picks the file and
 * the target, the other names a new address book. The dialog is open as long as `importedFile` is
 * set in the contacts state, so closing means clearing that value. The dialog owns the page switch
 * because its title, back button and submit label depend on it, while the form inside owns the
 * entered values, which therefore survive moving between the pages. Submitting checks the input,
 * creates the book if needed, closes the dialog and then starts the import.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import { useId, useState } from 'react';
import { baseName } from '../../../shared/files/baseName';
import { selectShownGroup } from '../../../store/contacts/contactLists';
import { contactsActions } from '../../../store/contacts/contactsSlice';
import type { VCardFile } from '../../../store/contacts/contactsState';
import { addressBookOfGroup } from '../../../store/contacts/groupTree';
import { chooseVCardFile, createAddressBook, importVCardFile } from '../../../store/contacts/vCards';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectErrorRoute } from '../../../store/user/selectors';
import { ChoiceField } from '../../common/fields/ChoiceField';
import { EllipsisFileName } from '../../common/text/EllipsisFileName';
import { DialogFrame } from '../../common/dialogs/DialogFrame';
import { FieldError } from '../../common/fields/FieldError';
import { InputField } from '../../common/fields/InputField';
import { LinkButton } from '../../common/actions/LinkButton';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { useSavedForm } from '../../common/fields/useSavedForm';
import { GroupChoice } from './GroupChoice';

/** Imports a vCard file into a local address book, which can also be created here. */
export function VCardImportDialog() {
  const dispatch = useAppDispatch();
  const file = useAppSelector(({ contacts }) => contacts.importedFile);
  // The content is drawn from `shown` but openness follows `file`, so the form need not vanish at
  // the moment the file is cleared.
  const shown = useLastDefined(file);
  // Ties the submit button in the dialog's actions to the form, which it is not nested in.
  const form = useId();
  const [isNewBook, setIsNewBook] = useState(false);
  // The page switch lives in this component and outlasts a closed form, so it is reset here;
  // otherwise the next import would open on the page for a new book.
  const close = (): void => {
    setIsNewBook(false);
    dispatch(contactsActions.setImportedFile(undefined));
  };
  return (
    <DialogFrame
      isOpen={file !== undefined}
      close={close}
      closesByButtons
      back={isNewBook ? () => setIsNewBook(false) : undefined}
      title={isNewBook ? 'Создание адресной книги' : 'Импорт vCard'}
      actions={
        <>
          <Button variant="outlined" onClick={close}>
            Отмена
          </Button>
          <Button variant="contained" type="submit" form={form}>
            {isNewBook ? 'Создать и импортировать' : 'Импортировать'}
          </Button>
        </>
      }
    >
      {shown && <ImportForm file={shown} id={form} {...{ close, isNewBook, setIsNewBook }} />}
    </DialogFrame>
  );
}

interface ImportFormProps {
  readonly file: VCardFile;
  readonly id: string;
  readonly close: () => void;
  /** Whether the second page is shown, which creates an address book for the contacts. */
  readonly isNewBook: boolean;
  readonly setIsNewBook: (isNewBook: boolean) => void;
}

function ImportForm({ file, id, close, isNewBook, setIsNewBook }: ImportFormProps) {
  const dispatch = useAppDispatch();
  const route = useAppSelector(selectErrorRoute);
  const { localAddressBooks, nestedGroups } = useAppSelector(({ contacts }) => contacts);
  const shownGroup = useAppSelector(selectShownGroup);
  // A path that came with the file is final, as the button for choosing a file is then disabled.
  const [path, setPath] = useState(file.path);
  // Holds the id of a group or of a whole address book: choosing a book stores the book's own id
  // here, and the book field finds its value again through `addressBookOfGroup`.
  const [groupId, setGroupId] = useState(shownGroup);
  const [name, setName] = useState('');
  const [error, setError] = useState<'file' | 'name'>();

  // A cancelled choice, or any other empty result, leaves the earlier path and error as they were.
  async function chooseFile(): Promise<void> {
    const chosen = await dispatch(chooseVCardFile(route));
    if (!chosen) return;
    setPath(chosen);
    setError(undefined);
  }

  const { form } = useSavedForm({
    id,
    check: () => {
      // The file is checked first, on both pages; the name counts only for a new book. With a
      // path, `isNewBook` true and the name '  ', the result is 'name'.
      const missing = path ? (isNewBook && !name.trim() ? 'name' : undefined) : 'file';
      setError(missing);
      // The path returned here reaches `save` as `chosen`; undefined means that something is
      // missing.
      return missing ? undefined : path;
    },
    save: async (chosen) => {
      // The result of creating a book serves as the import target, just like a chosen group. If it
      // is undefined, the dialog stays open with the input intact.
      const target = isNewBook ? await dispatch(createAddressBook(route, name.trim())) : groupId;
      if (target === undefined) return;
      // Closing comes before the import, so the dialog does not stay open while the import runs.
      // Clearing the state does no harm, since `file`, `chosen` and `target` are already held by
      // this call.
      close();
      await dispatch(importVCardFile(route, { ...file, path: chosen, groupId: target }));
    },
  });

  return (
    <Box
      component="form"
      {...form}
      sx={{ display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 2 }}
    >
      {isNewBook ? (
        <InputField
          autoFocus
          label="Название адресной книги"
          placeholder="Название"
          value={name}
          error={error === 'name' ? 'Введите название адресной книги' : undefined}
          onChange={(text) => {
            setName(text);
            setError(undefined);
          }}
        />
      ) : (
        <>
          <Box sx={{ typography: 'body2', width: '100%' }}>
            Выберите файл формата vCard:
            <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, mt: 1 }}>
              <Button
                variant="outlined"
                disabled={file.path !== undefined}
                sx={{ flexShrink: 0 }}
                onClick={() => void chooseFile()}
              >
                Выбрать файл
              </Button>
              {path && <EllipsisFileName name={baseName(path)} />}
            </Box>
            {error === 'file' && (
              <Box role="alert" sx={{ mt: 1, color: 'error.main', typography: 'caption' }}>
                <FieldError text="Выберите файл для импорта контактов" />
              </Box>
            )}
          </Box>
          <ChoiceField
            label="Адресная книга"
            value={String(addressBookOfGroup(groupId, nestedGroups))}
            choices={Object.fromEntries(localAddressBooks.map((book) => [book.id, book.name]))}
            onChange={(book) => setGroupId(Number(book))}
          />
          <GroupChoice label="Группа" value={groupId} onChange={setGroupId} />
          <LinkButton onClick={() => (path ? setIsNewBook(true) : setError('file'))}>
            Создать адресную книгу
          </LinkButton>
        </>
      )}
    </Box>
  );
}
