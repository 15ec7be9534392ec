/*
 * Lets the user build the list of folders that a mailing scans. The component holds no list
 * itself: `folders` comes from the form, and each edit goes back through `change` as a function of
 * the current list. A path from the folder dialog first passes the duplicate check in `choose`,
 * and only then does `put` store it. A refused path leaves the list as it was and produces a
 * notification instead.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { X } from 'lucide-react';
import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { notifyFailure } from '../../../store/user/notifyFailure';
import type { MailingSettings } from '../../../types/mailRules';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { FieldError } from '../../common/fields/FieldError';
import { LinkButton } from '../../common/actions/LinkButton';
import { SettingWrapper } from '../../common/fields/SettingWrapper';
import { useFolderDialog } from '../useFolderDialog';
import type { FormErrors } from '../useShownErrors';
import { FolderField } from './FolderField';
import { isSameFolder } from './mailingForm';

type Folders = MailingSettings['foldersPaths'];

interface ScannedFoldersProps {
  readonly folders: Folders;
  /** Folders of the account's other mailings, which must not be added again. */
  readonly others: Folders;
  /**
   * The key `foldersPaths` holds the error of the list as a whole, shown below the button, while
   * keys such as `foldersPaths.0` belong to single rows.
   */
  readonly errors: FormErrors;
  /** Takes a function instead of a new list, because the list may change while a dialog is open. */
  readonly change: (next: (folders: Folders) => Folders, field?: string) => void;
}

/** Section with the folders whose files are sent. */
export function ScannedFolders({ folders, others, errors, change }: ScannedFoldersProps) {
  const dispatch = useAppDispatch();
  const platform = useAppSelector(({ user }) => user.aboutInfo.systemInfo.platform);
  const chooseFolder = useFolderDialog();
  /** Replaces the folder at `place`, or adds one at the end. */
  const put = (place: number, value: string): void =>
    change(
      (list) =>
        place < list.length
          ? list.map((one, index) => (index === place ? { value } : one))
          : [...list, { value }],
      `foldersPaths.${place}`,
    );

  // A place equal to the length of the list means "add". With two folders, the button calls
  // choose(2): the filter leaves out nothing, and `put` appends because 2 < 2 is false. The icon
  // of the first row calls choose(0), which replaces that row.
  async function choose(place: number): Promise<void> {
    const path = await chooseFolder();
    // Without a chosen path, the row keeps its old value.
    if (!path) return;
    // The folder being replaced is left out, so choosing the same one again is not refused as a
    // duplicate.
    const taken = [...folders.filter((_, index) => index !== place), ...others];
    // Paths are compared by meaning, not by spelling: on Windows, `C:\Mail\` and `c:/mail` both
    // become `c:/mail` and count as the same folder.
    if (!taken.some(({ value }) => isSameFolder(value, path, platform))) {
      put(place, path);
      return;
    }
    const title = 'Указанная папка уже добавлена в другую рассылку';
    const notice = { title, text: 'foldersPaths', service: SECTION.none, operation: 'Рассылка файлов' };
    dispatch(notifyFailure('global', [{ ...notice, timestamp: timestampOf() }]));
  }

  // Rows are keyed by their place, because a folder has no id. Removal uses toSpliced, which
  // returns a new array and leaves the list held in the form's state unmodified.
  return (
    <SettingWrapper
      title="2. Папки для сканирования"
      hint="В рассылку попадут файлы только из корневой папки"
    >
      {folders.map(({ value }, place) => (
        <div key={place} style={{ display: 'flex', gap: 8 }}>
          <FolderField
            label="Папка"
            value={value}
            error={errors[`foldersPaths.${place}`]}
            onChange={(path) => put(place, path)}
            choose={() => void choose(place)}
          />
          <div style={{ paddingTop: 23 }}>
            <AppIconButton
              title="Удалить"
              icon={<X />}
              clickAction={() => change((list) => list.toSpliced(place, 1))}
            />
          </div>
        </div>
      ))}
      <LinkButton sx={{ alignSelf: 'flex-start' }} onClick={() => void choose(folders.length)}>
        Добавить папку
      </LinkButton>
      {errors.foldersPaths && (
        <FormHelperText error role="alert">
          <FieldError text={errors.foldersPaths} />
        </FormHelperText>
      )}
    </SettingWrapper>
  );
}
