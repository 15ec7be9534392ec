/*
 * Wraps `InputField` and switches its `type`, while the parent keeps the text, so that showing or
 * hiding it changes nothing in the value.
 */
import { Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { AppIconButton } from '../actions/AppIconButton';
import { InputField } from './InputField';

/** A password field with a button that makes the text visible. */
export function PasswordField(props: Omit<ComponentProps<typeof InputField>, 'type' | 'endAdornment'>) {
  const [isShown, setIsShown] = useState(false);
  // `type` and `endAdornment` must follow the spread props, so that nothing in `props` can
  // override them.
  return (
    <InputField
      {...props}
      type={isShown ? 'text' : 'password'}
      endAdornment={
        <AppIconButton
          title={isShown ? 'Скрыть пароль' : 'Показать пароль'}
          icon={isShown ? <EyeOff size={18} /> : <Eye size={18} />}
          disabled={props.disabled}
          clickAction={() => setIsShown(!isShown)}
        />
      }
    />
  );
}
