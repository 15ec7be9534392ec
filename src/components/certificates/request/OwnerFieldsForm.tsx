import { isNumberField } from '../../../shared/certificates/ownerFieldError';
import { InputField } from '../../common/fields/InputField';
import { dropSeparators } from './dropSeparators';
import { ownerError, type OwnerField, ownerValue, type Typed } from './requestForm';
import { RequestGrid } from './RequestGrid';

interface OwnerFieldsFormProps {
  readonly fields: readonly OwnerField[];
  readonly owner: Typed<string>;
  /** Whether to show errors in a field. False until the user has edited it or tried to submit the form. */
  readonly isChecked: (name: string) => boolean;
  readonly onChange: (name: string, value: string) => void;
}

export const OwnerFieldsForm = ({ fields, owner, isChecked, onChange }: OwnerFieldsFormProps) => (
  <RequestGrid>
    {fields.map((field) => {
      const { name, Oid, LocalizedName, Length, ProhibitEmpty, ProhibitChange } = field;
      const value = ownerValue(owner, field);
      const isNumber = isNumberField(Oid);
      return (
        <InputField
          key={name}
          label={ProhibitEmpty ? `${LocalizedName} *` : LocalizedName}
          placeholder={LocalizedName}
          value={value}
          maxLength={isNumber ? undefined : Length}
          inputProps={{
            onInput: ({ currentTarget }) => {
              // Values from a file may be longer than `Length`, and stay so until the user shortens them.
              if (isNumber) dropSeparators(currentTarget, Math.max(Length ?? Infinity, value.length));
            },
          }}
          disabled={ProhibitChange}
          autoFocus={field === fields.find((one) => !one.ProhibitChange)}
          error={isChecked(name) ? ownerError(owner, field) : undefined}
          onChange={(text) => onChange(name, text)}
        />
      );
    })}
  </RequestGrid>
);
