import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import { ignoreDoubleClick } from '../actions/ignoreDoubleClick';

interface DialogButtonRowProps {
  readonly cancelAction?: () => void;
  readonly cancelTitle?: string;
  readonly acceptAction?: () => void;
  /** Id of the form that the accept button submits. Enter in a field then submits it, too. */
  readonly form?: string;
  readonly acceptTitle?: string;
  /** Disables the accept button only. */
  readonly disabled?: boolean;
  /** The action of the accept button is running. */
  readonly isBusy?: boolean;
  readonly className?: string;
  readonly reverseButtonsOrder?: boolean;
}

/** The bar of buttons at the bottom of a form or panel. A button without an action is left out. */
export const DialogButtonRow = ({
  cancelAction,
  cancelTitle = 'Отменить',
  acceptAction,
  form,
  acceptTitle = 'Сохранить',
  disabled,
  isBusy,
  className,
  reverseButtonsOrder,
}: DialogButtonRowProps) => (
  <Box
    className={className}
    {...ignoreDoubleClick}
    sx={{
      display: 'flex',
      flexDirection: reverseButtonsOrder ? 'row-reverse' : 'row',
      // The buttons are at the right, except in the panel that moves letters to a folder ("Переместить"). With "row-reverse",
      // "flex-start" is the right end.
      justifyContent:
        (acceptTitle === 'Переместить') === Boolean(reverseButtonsOrder) ? 'flex-end' : 'flex-start',
      alignItems: 'center',
      flexShrink: 0,
      gap: 4,
      width: '100%',
      height: ({ look }) => look.size.runBar,
      px: 3,
      borderTop: 1,
      borderColor: ({ look }) => look.line.strong,
      backgroundColor: 'background.paper',
    }}
  >
    {cancelAction && (
      <Button variant="outlined" onClick={cancelAction}>
        {cancelTitle}
      </Button>
    )}
    {(acceptAction || form) && (
      <Button
        variant="contained"
        disabled={disabled}
        loading={isBusy}
        onClick={acceptAction}
        type={form ? 'submit' : 'button'}
        form={form}
      >
        {acceptTitle}
      </Button>
    )}
  </Box>
);
