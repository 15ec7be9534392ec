/*
 * Lets the user decide whether results go to a folder of their choice, pick that folder, and keep
 * copies in the archive. The settings live in the profile draft, while the error flag belongs to
 * the caller. Both the tick and the folder link therefore clear the error first and then change
 * the draft.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { requestMain } from '../../../store/requests/requestMain';
import { signProfilesActions } from '../../../store/signProfiles/signProfilesSlice';
import { useAppDispatch } from '../../../store/state';
import { withFailureNotice } from '../../../store/user/withFailureNotice';
import { EllipsisText } from '../../common/text/EllipsisText';
import { FieldError } from '../../common/fields/FieldError';
import { FileName } from '../../common/text/FileName';
import { FormSection } from '../../common/fields/FormSection';
import { LinkButton } from '../../common/actions/LinkButton';
import { TickLine } from '../../common/fields/TickLine';
import { useTabRoute } from '../../shell/tabPlace';
import { useProfileDraft } from './useProfileDraft';

interface ResultPathSettingsProps {
  /** The user wants to save results to a folder, but has not chosen one. */
  readonly hasError: boolean;
  /**
   * Called as soon as the user acts on the tick or the link, before it is known whether the
   * problem is solved.
   */
  readonly clearError: () => void;
}

export function ResultPathSettings({ hasError, clearError }: ResultPathSettingsProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { index, draft } = useProfileDraft();
  const { changeIsPathToSave, changeSelectedPath, changeOperationCopy } = signProfilesActions;

  // Does not touch isPathToSave: a folder can be picked while the tick is off, and the path is
  // shown either way.
  async function chooseFolder(): Promise<void> {
    clearError();
    // The dialog request and the update run inside withFailureNotice, with the route of this tab.
    await dispatch(
      withFailureNotice(route, async () => {
        const selectedPath = await requestMain('showOpenDialogSelectPath');
        // An empty answer leaves the former folder in place, so a dialog that returns no path
        // cannot wipe it.
        if (selectedPath) dispatch(changeSelectedPath({ index, selectedPath }));
      }),
    );
  }

  return (
    <FormSection title="Сохранение результатов">
      <div style={{ display: 'flex', alignItems: 'center', gap: 16 }}>
        <div style={{ flexShrink: 0 }}>
          <TickLine
            label="Путь для сохранения"
            checked={draft.isPathToSave}
            onChange={() => {
              clearError();
              // Switches the option but leaves selectedPath alone, so the folder is still there
              // when the option is turned on again.
              dispatch(changeIsPathToSave(index));
            }}
          />
        </div>
        <LinkButton onClick={() => void chooseFolder()}>
          <EllipsisText>
            {draft.selectedPath ? <FileName name={draft.selectedPath} /> : 'Папка не указана'}
          </EllipsisText>
        </LinkButton>
      </div>
      {hasError && (
        <FormHelperText error role="alert">
          <FieldError text="Выберите папку" />
        </FormHelperText>
      )}
      <TickLine
        label="Создавать копию файлов в Архиве"
        checked={draft.operationCopy}
        onChange={() => dispatch(changeOperationCopy(index))}
      />
    </FormSection>
  );
}
