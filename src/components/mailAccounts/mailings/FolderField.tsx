import { FolderOpen } from 'lucide-react';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { InputField } from '../../common/fields/InputField';

interface FolderFieldProps {
  readonly label: string;
  readonly value: string;
  readonly error?: string;
  readonly onChange: (path: string) => void;
  /** Opens the folder dialog of the system. */
  readonly choose: () => void;
}

/** Field for the path of a folder, which can be typed or chosen. */
export const FolderField = ({ choose, ...field }: FolderFieldProps) => (
  <InputField
    {...field}
    endAdornment={
      <AppIconButton title="Выбрать папку" icon={<FolderOpen size={18} />} clickAction={choose} />
    }
  />
);
