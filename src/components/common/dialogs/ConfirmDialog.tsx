import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import type { MouseEvent, ReactNode } from 'react';
import { DialogFrame } from './DialogFrame';

interface ConfirmDialogProps {
  readonly showDialog: boolean;
  readonly closeDialog: () => void;
  readonly title: string;
  /** One paragraph each. A `span` in one is red. */
  readonly messages?: readonly ReactNode[];
  readonly children?: ReactNode;
  readonly successText: string;
  readonly successAction?: () => void;
  /** The second button is there when it has both a text and an action. */
  readonly failureText?: string;
  readonly failureAction?: () => void;
  /** The dialog stays after the decisive button: whoever opened it closes it. */
  readonly disableAutoClose?: boolean;
  /** The decisive button has been pressed, and what follows from it takes a while. */
  readonly isBusy?: boolean;
  /** Disables the decisive button until the user has chosen something in the dialog. */
  readonly isIncomplete?: boolean;
  /** It comes while the user does something else: no button has the focus, or what he types would answer. Nor does a click at once. */
  readonly isUnexpected?: boolean;
  /** Keeps clicks on the buttons from what the dialog was opened in. */
  readonly stopPropogation?: boolean;
  readonly dialogOnClick?: (event: MouseEvent) => void;
}

/** Asks for a yes, or for one of two answers. */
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
          {/* What changes nothing has the focus: a hasty Enter does no harm. */}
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
        <Typography key={index} variant="body1" sx={{ mt: index && 1, '& span': { color: 'error.main' } }}>
          {message}
        </Typography>
      ))}
      {children}
    </DialogFrame>
  );
}
