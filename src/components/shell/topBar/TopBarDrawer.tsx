import Drawer from '@mui/material/Drawer';
import { styled } from '@mui/material/styles';
import { X } from 'lucide-react';
import { type ReactNode, useDeferredValue, useEffect } from 'react';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { PanelHead } from '../../common/panels/PanelHead';
import { unlessDoubleClick } from '../../common/dialogs/unlessDoubleClick';
import { LETS_CLICKS_THROUGH, useClickOutside } from '../../common/panels/useClickOutside';

const Foot = styled('div')(({ theme: { look } }) => ({
  flex: 'none',
  display: 'flex',
  alignItems: 'center',
  height: look.size.topBar,
  padding: '0 24px',
  borderTop: `1px solid ${look.line.soft}`,
}));

/** CSS variable with the width of the open panel. Notices are placed to the left of the panel. */
export const PANEL_WIDTH = '--top-bar-panel';

interface TopBarDrawerProps {
  readonly isOpen: boolean;
  /** Also called on Escape and on a click beside the panel. That click still reaches its target. */
  readonly close: () => void;
  /** Set while there are unsaved changes: Escape and clicks beside the panel call it instead of `close`. */
  readonly ask?: () => void;
  readonly title: string;
  /** Returns from a subpage of the panel to its first page. */
  readonly back?: () => void;
  /** The content renders the title and the close button itself. */
  readonly hasOwnHead?: boolean;
  /** In pixels; 360 by default. */
  readonly width?: number;
  /** Icon buttons to the left of the close button. */
  readonly actions?: ReactNode;
  /** Footer below the content. For the buttons of a form, use a `DialogButtonRow` in the content instead. */
  readonly foot?: ReactNode;
  /** Usually a `PanelBody`. */
  readonly children: ReactNode;
}

/** Panel at the right edge of the window, below the top bar. Usually opened by a `TopBarButton`. */
export function TopBarDrawer({
  isOpen,
  close,
  ask,
  title,
  back,
  hasOwnHead = false,
  width = 360,
  actions,
  foot,
  children,
}: TopBarDrawerProps) {
  // Opens one render late. Otherwise, a panel that is rendered open when another tab is shown, but closes before it has slid in,
  // would never unmount and cover the window invisibly.
  const canOpen = useDeferredValue(true, false);
  useEffect(() => {
    if (!isOpen) return;
    const { style } = document.documentElement;
    style.setProperty(PANEL_WIDTH, `${width}px`);
    return () => void style.removeProperty(PANEL_WIDTH);
  }, [isOpen, width]);
  const panel = useClickOutside(isOpen && canOpen && !ask, close);
  return (
    <Drawer
      anchor="right"
      open={isOpen && canOpen}
      onClose={isOpen ? unlessDoubleClick(ask ?? close) : undefined}
      slotProps={{
        root: { sx: ask && isOpen ? undefined : LETS_CLICKS_THROUGH },
        backdrop: { invisible: true },
        paper: {
          ref: panel,
          'aria-label': title,
          // Accepts no input while it slides out.
          inert: !isOpen,
          sx: ({ look }) => ({
            width,
            maxWidth: '100vw',
            top: look.size.tabStrip + look.size.topBar,
            bottom: 0,
            height: 'auto',
            borderRadius: `${look.radius.floating}px 0 0 ${look.radius.floating}px`,
          }),
        },
      }}
    >
      {!hasOwnHead && (
        <PanelHead title={title} back={back}>
          {actions}
          <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />
        </PanelHead>
      )}
      {children}
      {foot && <Foot>{foot}</Foot>}
    </Drawer>
  );
}
