import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import type { MouseEvent, ReactNode } from 'react';
import { DialogFrame } from './DialogFrame';

interface ConfirmDialogProps {
  readonly showDialog: boolean;
  readonly closeDialog: () => void;
  readonly title: string;
  /** One paragraph each. */
  readonly messages?: readonly ReactNode[];
  readonly children?: ReactNode;
  readonly successText: string;
  readonly successAction?: () => void;
  /** The second button is shown only if it has both a text and an action. */
  readonly failureText?: string;
  readonly failureAction?: () => void;
  /** Keeps the dialog open after the main button is clicked. The caller must close it. */
  readonly disableAutoClose?: boolean;
  /** The action of the main button is running. */
  readonly isBusy?: boolean;
  /** Disables the main button until the user has chosen something in the dialog. */
  readonly isIncomplete?: boolean;
  /**
   * For dialogs that open while the user is doing something else. No button has the focus and early clicks are ignored, so that
   * no key or click answers the question by accident.
   */
  readonly isUnexpected?: boolean;
  /** Stops clicks on the buttons from reaching the component that renders the dialog, because React passes them on to it. */
  readonly stopPropogation?: boolean;
  readonly dialogOnClick?: (event: MouseEvent) => void;
}

/** Asks the user to confirm something, or to choose one of two answers. */
export function ConfirmDialog({
  showDialog,
  closeDialog,
  title,
  messages = [],
  children,
  successText,
  successAction,
  failureText,
  failureAction,
  disableAutoClose,
  isBusy,
  isIncomplete,
  isUnexpected,
  stopPropogation,
  dialogOnClick,
}: ConfirmDialogProps) {
  const answer = (action: (() => void) | undefined, staysOpen?: boolean) => (event: MouseEvent) => {
    if (stopPropogation) event.stopPropagation();
    action?.();
    if (!staysOpen) closeDialog();
  };
  const hasChoice = Boolean(failureText && failureAction);
  return (
    <DialogFrame
      isOpen={showDialog}
      close={closeDialog}
      title={title}
      isUnexpected={isUnexpected}
      onClick={dialogOnClick}
      actions={
        <>
          {/* The button that changes nothing has the focus, so that a hasty Enter does no harm. */}
          {hasChoice && (
            <Button variant="outlined" autoFocus={!isUnexpected} onClick={answer(failureAction)}>
              {failureText}
            </Button>
          )}
          <Button
            variant="contained"
            autoFocus={!hasChoice && !isUnexpected}
            loading={isBusy}
            disabled={isIncomplete}
            onClick={answer(successAction, disableAutoClose)}
          >
            {successText}
          </Button>
        </>
      }
    >
      {messages.map((message, index) => (
        <Typography key={index} variant="body1" sx={{ mt: index && 1 }}>
          {message}
        </Typography>
      ))}
      {children}
    </DialogFrame>
  );
}
