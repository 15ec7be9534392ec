/*
 * Shows signing, archiving and encryption as ticks bound to the profile draft. Each click
 * dispatches the matching action with the draft's index, and the new state comes back through the
 * draft. Whether the choice is acceptable is decided by the caller, which passes the result in as
 * errors.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { signProfilesActions } from '../../../store/signProfiles/signProfilesSlice';
import { useAppDispatch } from '../../../store/state';
import { FieldError } from '../../common/fields/FieldError';
import { FormSection } from '../../common/fields/FormSection';
import { TickLine } from '../../common/fields/TickLine';
import { useProfileDraft } from './useProfileDraft';

/** Form section for the operations of a profile. With `errors`, it asks the user to choose at least one. */
export function ProfileOperationsEditor({ errors }: { readonly errors: boolean }) {
  const dispatch = useAppDispatch();
  const { index, draft } = useProfileDraft();
  // Each action takes just the index, so the new value has to be worked out from the stored one.
  const { changeOperationSign, changeOperationArchiving, changeOperationEncryption } = signProfilesActions;
  // The const assertion types each row as a tuple of label, flag and action. With errors set, all
  // three ticks are marked, since any one of them would settle it.
  return (
    <FormSection title="Операции">
      <div style={{ display: 'flex', flexWrap: 'wrap', columnGap: 32 }}>
        {(
          [
            ['Подпись', draft.operationSign, changeOperationSign],
            ['Архивирование', draft.operationArchiving, changeOperationArchiving],
            ['Шифрование', draft.operationEncryption, changeOperationEncryption],
          ] as const
        ).map(([label, checked, toggle]) => (
          <TickLine
            key={label}
            {...{ label, checked }}
            error={errors}
            onChange={() => dispatch(toggle(index))}
          />
        ))}
      </div>
      {errors && (
        <FormHelperText error role="alert">
          <FieldError text="Выберите хотя бы одну операцию" />
        </FormHelperText>
      )}
    </FormSection>
  );
}
