/*
 * Lets the user set the folder for a tab's results and choose whether a copy goes to the archive.
 * Both values live in the tab's settings in the store, so the field and the checkbox merely show
 * them and dispatch changes. A path that a web service has set locks the field and the folder
 * button, but not the checkbox.
 */
import FormControlLabel from '@mui/material/FormControlLabel';
import OutlinedInput from '@mui/material/OutlinedInput';
import { Folder } from 'lucide-react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { requestMain } from '../../../store/requests/requestMain';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectFixedSettings } from '../../../store/webApi/commandTabs';
import { withFailureNotice } from '../../../store/user/withFailureNotice';
import { AppCheckbox } from '../../common/fields/AppCheckbox';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { useTabRoute } from '../../shell/tabPlace';
import { FormRow } from './FormRow';

export function ChoosePathToSaveResult() {
  const dispatch = useAppDispatch();
  const index = useTabRoute();
  const settings = useAppSelector(({ documents }) => documents.processProps[index]);
  // An empty path in the fixed settings does not lock the field.
  const isFixed = useAppSelector((state) => Boolean(selectFixedSettings(state, index).pathToSaveFile));
  // Used by both the text field and the folder dialog. Typing stores the text on every change, so
  // the settings hold unfinished paths too.
  const save = (pathToSaveFile: string): void => {
    dispatch(documentsActions.changeProcessSettings({ index, pathToSaveFile }));
  };
  const choose = async (): Promise<void> => {
    await dispatch(
      withFailureNotice(index, async () => {
        // The dialog gives no folder if the user closes it without a choice; the path already set
        // then stays.
        const folder = await requestMain('showOpenDialogSelectPath');
        if (folder) save(folder);
      }),
    );
  };
  // Missing settings become an empty string and `false`, because React inputs must not switch
  // between uncontrolled and controlled. The checkbox action gets just the tab, so the new value
  // is worked out in the store.
  return (
    <FormRow
      label="Сохранить в"
      end={
        <FormControlLabel
          label="Создать копию в Архиве"
          control={<AppCheckbox checked={Boolean(settings?.resultFilesCreateCopy)} />}
          onChange={() => dispatch(documentsActions.changeResultFilesCreateCopy(index))}
          sx={{ mr: 0 }}
        />
      }
    >
      <OutlinedInput
        value={settings?.pathToSaveFile ?? ''}
        placeholder="Папка не указана"
        disabled={isFixed}
        slotProps={{ input: { 'aria-label': 'Сохранить в' } }}
        endAdornment={
          <AppIconButton
            small
            disabled={isFixed}
            title="Выбрать путь"
            icon={<Folder size={18} />}
            clickAction={() => void choose()}
          />
        }
        sx={{ height: 32, maxWidth: '100%', '& input': { fieldSizing: 'content', minWidth: 240 } }}
        onChange={({ target }) => save(target.value)}
      />
    </FormRow>
  );
}
