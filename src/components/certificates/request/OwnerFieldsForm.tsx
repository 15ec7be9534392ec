import { InputField } from '../../common/fields/InputField';
import { ownerError, type OwnerField, ownerValue, type Typed } from './requestForm';
import { RequestGrid } from './RequestGrid';

interface OwnerFieldsFormProps {
  readonly fields: readonly OwnerField[];
  readonly owner: Typed<string>;
  /** Whether a fault is shown: not before somebody has been at the field, or wanted to save. */
  readonly isChecked: (name: string) => boolean;
  readonly onChange: (name: string, value: string) => void;
}

/** Who the certificate is for. */
export const OwnerFieldsForm = ({ fields, owner, isChecked, onChange }: OwnerFieldsFormProps) => (
  <RequestGrid>
    {fields.map((field) => {
      const { name, LocalizedName, Length, ProhibitEmpty, ProhibitChange } = field;
      return (
        <InputField
          key={name}
          label={ProhibitEmpty ? `${LocalizedName} *` : LocalizedName}
          placeholder={LocalizedName}
          value={ownerValue(owner, field)}
          maxLength={Length}
          disabled={ProhibitChange}
          autoFocus={field === fields.find((one) => !one.ProhibitChange)}
          error={isChecked(name) ? ownerError(owner, field) : undefined}
          onChange={(text) => onChange(name, text)}
        />
      );
    })}
  </RequestGrid>
);
