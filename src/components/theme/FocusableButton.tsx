import type { ComponentProps, MouseEvent } from 'react';

const ignore = (event: MouseEvent): void => {
  event.preventDefault();
  event.stopPropagation();
};

/**
 * The element of every `Button` and `IconButton`. If it is disabled, it ignores clicks and Enter, and the Tab key skips it, but it
 * keeps the focus. The attribute `disabled` would take the focus from a button whose action is running.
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
