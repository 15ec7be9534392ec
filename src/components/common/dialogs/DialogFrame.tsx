import Dialog from '@mui/material/Dialog';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { ArrowLeft, X } from 'lucide-react';
import { type MouseEvent, type ReactNode, useEffect, useId, useState } from 'react';
import { ignoreDoubleClick } from '../actions/ignoreDoubleClick';
import { AppIconButton } from '../actions/AppIconButton';
import { unlessDoubleClick } from './unlessDoubleClick';
import { EARLY_CLICK_MS } from './earlyClicks';

interface DialogFrameProps {
  readonly isOpen: boolean;
  /** Also called on Escape and on a click beside the dialog. */
  readonly close: () => void;
  /** Ignores clicks beside the dialog, so that a stray one does not lose what was typed. Escape still closes it. */
  readonly closesByButtons?: boolean;
  readonly title: string;
  readonly children?: ReactNode;
  /** The buttons, with the main one last. */
  readonly actions?: ReactNode;
  /** Shows a back button, which leads from a later page to the first one. */
  readonly back?: () => void;
  /** In pixels. Default: 450. */
  readonly width?: number;
  /**
   * For dialogs that open while the user is doing something else. Clicks and Escape are ignored for `EARLY_CLICK_MS`, because
   * they were meant for what the dialog covers.
   */
  readonly isUnexpected?: boolean;
  readonly onClick?: (event: MouseEvent) => void;
}

/** The frame of every dialog, with its title, close button, content and buttons. */
export function DialogFrame({
  isOpen,
  close,
  closesByButtons,
  title,
  children,
  actions,
  back,
  width,
  isUnexpected,
  onClick,
}: DialogFrameProps) {
  const titleId = useId();
  const [isUnread, setIsUnread] = useState(isUnexpected);
  useEffect(() => {
    const timer = setTimeout(() => setIsUnread(false), EARLY_CLICK_MS);
    return () => clearTimeout(timer);
  }, []);
  const leave = (event: object, reason: 'escapeKeyDown' | 'backdropClick'): void => {
    const isIgnored = isUnread || (closesByButtons && reason === 'backdropClick');
    if (!isIgnored) unlessDoubleClick(close)(event);
  };
  return (
    <Dialog
      open={isOpen}
      onClose={isOpen ? leave : undefined}
      onClick={onClick}
      aria-labelledby={titleId}
      slotProps={{
        // While the dialog fades out, it takes no more input, and no click reaches the page behind it.
        paper: { inert: !isOpen, sx: { width, maxWidth: 'calc(100vw - 48px)' } },
        // Ignores early clicks. An early press beside the dialog must be ignored, too, or else the dialog would close if the
        // mouse button is released after `EARLY_CLICK_MS`.
        container: { sx: { pointerEvents: isUnread ? 'none' : undefined } },
      }}
    >
      {/* MUI would give this bar the id that names the dialog, and screen readers would add the close button ("Закрыть") to the
          name. */}
      <DialogTitle
        id={`${titleId}bar`}
        component="div"
        sx={{ display: 'flex', alignItems: 'flex-start', gap: 2 }}
      >
        {back && <AppIconButton title="Назад" icon={<ArrowLeft />} clickAction={back} />}
        <h2 id={titleId} style={{ all: 'unset', flex: 1, paddingTop: 3, overflowWrap: 'anywhere' }}>
          {title}
        </h2>
        <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />
      </DialogTitle>
      <DialogContent sx={{ overflowWrap: 'anywhere' }}>{children}</DialogContent>
      {actions && <DialogActions {...ignoreDoubleClick}>{actions}</DialogActions>}
    </Dialog>
  );
}
