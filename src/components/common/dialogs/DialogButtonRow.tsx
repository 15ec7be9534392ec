import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import { ignoreDoubleClick } from '../actions/ignoreDoubleClick';

interface DialogButtonRowProps {
  readonly cancelAction?: () => void;
  readonly cancelTitle?: string;
  readonly acceptAction?: () => void;
  /** The id of a form: the accept button submits it, as Enter in a field then does too. */
  readonly form?: string;
  readonly acceptTitle?: string;
  /** Concerns the accept button alone. */
  readonly disabled?: boolean;
  /** What the accept button has begun is under way. */
  readonly isBusy?: boolean;
  readonly className?: string;
  readonly reverseButtonsOrder?: boolean;
}

/** The bar of buttons at the foot of a form or panel. A button without an action is not there. */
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
      // Moving something to a folder is chosen in a narrow panel, below the list of folders.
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
