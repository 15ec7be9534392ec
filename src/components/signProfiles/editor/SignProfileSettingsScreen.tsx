/*
 * Builds the edit form of one profile and saves or abandons the draft behind it. The store holds
 * the draft, and each edit goes there at once, while the component itself keeps just the starting
 * snapshot and two error flags. On every render the draft is compared with the snapshot and passed
 * through `profileErrors`. Submitting runs `check` and then `save`, which closes the tab if the
 * store reports success.
 */
import FormHelperText from '@mui/material/FormHelperText';
import OutlinedInput from '@mui/material/OutlinedInput';
import { useId, useState } from 'react';
import { saveEditedProfile } from '../../../store/signProfiles/saveEditedProfile';
import { signProfilesActions } from '../../../store/signProfiles/signProfilesSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { FieldError } from '../../common/fields/FieldError';
import { FormPage } from '../../common/fields/FormPage';
import { FormSection } from '../../common/fields/FormSection';
import { useSavedForm } from '../../common/fields/useSavedForm';
import { useTabRoute } from '../../shell/tabPlace';
import { useCloseTab } from '../../shell/useCloseTab';
import { useUnsavedChanges } from '../../shell/useUnsavedChanges';
import { EncryptionCertificatesEditor } from './EncryptionCertificatesEditor';
import { ProfileOperationsEditor } from './ProfileOperationsEditor';
import { profileErrors } from './profileErrors';
import { ResultPathSettings } from './ResultPathSettings';
import { SignCertificateEditorBlock } from './SignCertificateEditorBlock';
import { useProfileDraft } from './useProfileDraft';

/**
 * Leaves out the picture of the stamp when profiles are compared. It is drawn whenever the stamp is shown, which is no change to
 * the profile.
 */
const withoutDrawing = (key: string, value: unknown): unknown =>
  ['pdfToImg', 'stampImage', 'stampSize', 'scaleImage'].includes(key) ? undefined : value;

/** Editor for a profile. Changes apply once they are saved. */
export function SignProfileSettingsScreen() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const id = useId();
  const { index, draft } = useProfileDraft();
  // A profile counts as new while the saved profiles have no entry under its id, even though a
  // draft already exists. This decides whether the name field takes the focus.
  const isNew = useAppSelector(({ settings }) => settings.settingsProfile[index] === undefined);
  /** Errors that are shown only after "Сохранить" was pressed. All others are shown at once. */
  const [submitErrors, setSubmitErrors] = useState({ operations: false, path: false });
  const stamp = useAppSelector(({ documents }) => documents.pdfCertificationArea[route]);
  const stampedPages = useAppSelector(({ documents }) => documents.pdfArbitraryArea[route]);
  // The stamp areas belong to the comparison because they are stored by route, outside the draft.
  // `JSON.stringify` drops a member whose replacer result is undefined, so redrawing a stamp
  // leaves the text the same.
  const now = JSON.stringify([draft, stamp, stampedPages], withoutDrawing);
  // `useState` keeps the text of the first render and ignores later ones. Changing the name from
  // "A" to "AB" makes the texts differ, and typing it back to "A" makes them equal again, so the
  // tab no longer counts as changed.
  const [begun] = useState(now);
  useUnsavedChanges(now !== begun);
  const errors = profileErrors(draft);
  // The empty default keeps the input controlled while the draft has no name yet.
  const { operationSign, operationEncryption, profileName = '' } = draft;

  const close = useCloseTab();

  const { form, button } = useSavedForm({
    check: () => {
      // The flags are combined with the current errors below, so a message vanishes as soon as its
      // error is mended. The flag for the operations stays set, so unticking all of them later
      // shows the message again at once, whereas `clearError` resets the one for the path.
      setSubmitErrors({ operations: errors.operations, path: errors.path });
      // One error of any kind is enough to yield undefined instead of the route, including
      // `stamps`, which this component does not display itself.
      return Object.values(errors).some(Boolean) ? undefined : route;
    },
    save: async () => {
      // The tab stays open with its draft if saving yields a falsy result.
      if (await dispatch(saveEditedProfile(route))) close();
    },
  });

  return (
    <>
      <FormPage {...form} aria-label="Настройки профиля">
        <FormSection title="Название профиля">
          <OutlinedInput
            fullWidth
            autoFocus={isNew}
            sx={{ my: '-2px' }}
            value={profileName}
            error={errors.name}
            slotProps={{
              input: {
                'aria-label': 'Название профиля',
                'aria-describedby': errors.name ? `${id}name` : undefined,
              },
            }}
            onChange={({ target }) =>
              dispatch(signProfilesActions.changeProfileName({ index, profileName: target.value }))
            }
          />
          {errors.name && (
            <FormHelperText error id={`${id}name`} role="alert">
              <FieldError text="Введите название профиля" />
            </FormHelperText>
          )}
        </FormSection>
        <ProfileOperationsEditor errors={submitErrors.operations && errors.operations} />
        {!errors.operations && (
          <ResultPathSettings
            hasError={submitErrors.path && errors.path}
            clearError={() => setSubmitErrors({ ...submitErrors, path: false })}
          />
        )}
        {operationSign && <SignCertificateEditorBlock />}
        {operationEncryption && <EncryptionCertificatesEditor />}
      </FormPage>
      <DialogButtonRow cancelAction={close} {...button} />
    </>
  );
}
