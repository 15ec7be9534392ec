/*
 * Shows one dialog for four cases: creating or editing an address book, and creating or editing a
 * group. The outer component draws the frame and buttons, while the inner form holds the entered
 * values, checks the name and saves. The two are tied by a generated form id, since the submit
 * button lies outside the form element. The dialog closes by itself only after a successful save.
 */
import Button from '@mui/material/Button';
import { useId, useState } from 'react';
import { type BookTask, saveBookOrGroup } from '../../../store/contacts/saveBookOrGroup';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { DialogFrame } from '../../common/dialogs/DialogFrame';
import { InputField } from '../../common/fields/InputField';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { useSavedForm } from '../../common/fields/useSavedForm';
import { useTabRoute } from '../../shell/tabPlace';
import { GroupChoice } from './GroupChoice';

interface BookGroupDialogProps {
  /** The address book or group to create or edit. The dialog is open while this is defined. */
  readonly task: BookTask | undefined;
  readonly close: () => void;
  /** Called after a group is saved, with the id of the address book or group that contains it. */
  readonly onGroup?: (parentId: number) => void;
}

const TITLES = {
  book: { isNew: 'Создание адресной книги', isEdited: 'Редактирование адресной книги' },
  group: { isNew: 'Новая группа', isEdited: 'Редактирование группы' },
} as const;

/** Creates or edits an address book or group. A group can also be moved into another one. */
export function BookGroupDialog({ task, close, onGroup }: BookGroupDialogProps) {
  // Keeps the last task for the title and the form, because the prop turns undefined on closing.
  const shown = useLastDefined(task);
  // Lets the submit button in the frame refer to the form by its id attribute.
  const form = useId();
  // A missing id means creation. Compare with undefined and not by truthiness, because 0 is a
  // valid id.
  const isNew = shown?.id === undefined;
  return (
    <DialogFrame
      isOpen={task !== undefined}
      close={close}
      closesByButtons
      title={shown ? TITLES[shown.kind][isNew ? 'isNew' : 'isEdited'] : ''}
      actions={
        <>
          <Button variant="outlined" onClick={close}>
            Отмена
          </Button>
          <Button variant="contained" type="submit" form={form}>
            {isNew ? 'Создать' : 'Сохранить'}
          </Button>
        </>
      }
    >
      {shown && <TaskForm task={shown} id={form} close={close} onGroup={onGroup} />}
    </DialogFrame>
  );
}

interface TaskFormProps extends Pick<BookGroupDialogProps, 'close' | 'onGroup'> {
  /**
   * Always defined here: the form is rendered only once there is a task to show.
   */
  readonly task: BookTask;
  readonly id: string;
}

/**
 * The state below takes its initial values from the store at mounting, so later store changes do
 * not overwrite what the user has typed.
 */
function TaskForm({ task, id, close, onGroup }: TaskFormProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { nestedGroups, localAddressBooks } = useAppSelector(({ contacts }) => contacts);
  const isGroup = task.kind === 'group';
  // A new group has no id, so it is looked up under -1 and the name starts empty.
  const current = isGroup
    ? nestedGroups[task.id ?? -1]
    : localAddressBooks.find((book) => book.id === task.id);
  const [name, setName] = useState(current?.name ?? '');
  const [isMissing, setIsMissing] = useState(false);
  // For a group, the id of the address book or group that contains it, which the user can change
  // below. Address books are not nested, so they use 0.
  const [parentId, setParentId] = useState(isGroup ? task.parentId : 0);

  const { form } = useSavedForm({
    id,
    // Returns the trimmed name, or undefined if nothing is left: " Друзья " gives "Друзья", while
    // "  " gives undefined and shows the error. Typing clears the error until the next check.
    check: () => {
      setIsMissing(!name.trim());
      return name.trim() || undefined;
    },
    // If the thunk yields a falsy result, the dialog stays open with the entered values. Otherwise
    // the caller learns the chosen parent, which may differ from the one in the task, before the
    // dialog closes.
    save: async (entered) => {
      if (!(await dispatch(saveBookOrGroup(route, { ...task, name: entered, parentId })))) return;
      if (isGroup) onGroup?.(parentId);
      close();
    },
  });

  return (
    <form {...form} style={{ display: 'grid', gap: 8 }}>
      <InputField
        autoFocus
        label={isGroup ? 'Название группы' : 'Название адресной книги'}
        placeholder="Название"
        value={name}
        error={isMissing ? `Введите название ${isGroup ? 'группы' : 'адресной книги'}` : undefined}
        onChange={(text) => {
          setName(text);
          setIsMissing(false);
        }}
      />
      {isGroup && (
        <GroupChoice label="Вложена в папку" value={parentId} without={task.id} onChange={setParentId} />
      )}
    </form>
  );
}
