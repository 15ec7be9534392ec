import Dialog from '@mui/material/Dialog';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { ArrowLeft, X } from 'lucide-react';
import { type MouseEvent, type ReactNode, useEffect, useId, useState } from 'react';
import { ignoreDoubleClick } from '../actions/ignoreDoubleClick';
import { AppIconButton } from '../actions/AppIconButton';
import { unlessDoubleClick } from './unlessDoubleClick';
import { UNREAD_MS } from './unread';

interface DialogFrameProps {
  readonly isOpen: boolean;
  /** Also called on Escape and on a click beside the dialog. */
  readonly close: () => void;
  /** Ignores clicks beside the dialog, so that a stray one does not lose what was typed. Escape still closes it. */
  readonly closesByButtons?: boolean;
  readonly title: string;
  readonly children?: ReactNode;
  /** The buttons, the decisive one last. */
  readonly actions?: ReactNode;
  /** Leads from a later page to the first one. */
  readonly back?: () => void;
  /** 450 when left out. */
  readonly width?: number;
  /** It comes while the user does something else: what was meant for what it covers neither answers nor closes it. */
  readonly isUnexpected?: boolean;
  readonly onClick?: (event: MouseEvent) => void;
}

/** The frame of every dialog: title, cross, content, buttons. */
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
    const timer = setTimeout(() => setIsUnread(false), UNREAD_MS);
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
        // While it fades away it takes nothing more, and lets no click through to what lies behind it.
        paper: { inert: !isOpen, sx: { width, maxWidth: 'calc(100vw - 48px)' } },
        // What surrounds it as well: a press that begins there would close it once the button is released.
        container: { sx: { pointerEvents: isUnread ? 'none' : undefined } },
      }}
    >
      {/* Without an id of its own it takes that of the title, and the dialog is called "… Закрыть". */}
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
