import type { ComponentProps, MouseEvent } from 'react';

const ignore = (event: MouseEvent): void => {
  event.preventDefault();
  event.stopPropagation();
};

/**
 * The element of every `Button` and `IconButton`. When disabled, it ignores clicks and Enter but keeps the focus, which the
 * attribute `disabled` would take from a button whose action is running.
 */
export const FocusableButton = ({
  disabled,
  tabIndex,
  onClickCapture,
  ...props
}: ComponentProps<'button'>) => (
  <button
    {...props}
    aria-disabled={disabled || undefined}
    tabIndex={disabled ? -1 : tabIndex}
    // Also ignores Enter in a field of the button's form, which the browser turns into a click on the submit button.
    onClickCapture={disabled ? ignore : onClickCapture}
  />
);
