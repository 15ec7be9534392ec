import Drawer from '@mui/material/Drawer';
import { styled } from '@mui/material/styles';
import { X } from 'lucide-react';
import { type ReactNode, useDeferredValue, useEffect } from 'react';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { PanelHead } from '../../common/panels/PanelHead';
import { unlessDoubleClick } from '../../common/dialogs/unlessDoubleClick';
import { LETS_CLICKS_THROUGH, useClickBeside } from '../../common/panels/useClickBeside';

const Foot = styled('div')(({ theme: { look } }) => ({
  flex: 'none',
  display: 'flex',
  alignItems: 'center',
  height: look.size.topBar,
  padding: '0 24px',
  borderTop: `1px solid ${look.line.soft}`,
}));

/** How much of the window's right side an open panel takes: notices keep beside it. */
export const PANEL_WIDTH = '--top-bar-panel';

interface TopBarDrawerProps {
  readonly isOpen: boolean;
  /** Also called on Escape and on a click beside the panel, which does what was clicked as well. */
  readonly close: () => void;
  /** Given while something would be lost: such a click and Escape ask in the place of closing, and do nothing else. */
  readonly ask?: () => void;
  readonly title: string;
  /** Leads from a page inside the panel to its first one. */
  readonly back?: () => void;
  /** The content brings the line with title and cross itself. */
  readonly hasOwnHead?: boolean;
  /** 360 when left out. */
  readonly width?: number;
  /** Icon buttons before the cross. */
  readonly actions?: ReactNode;
  /** A line below the content; buttons stand in a `DialogButtonRow` at the end of the content instead. */
  readonly foot?: ReactNode;
  /** Mostly a `PanelBody`. */
  readonly children: ReactNode;
}

/** What a button of the top bar opens: a panel that hangs below the bar at the right edge of the window. */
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
  // Panels close when another tab is shown. One that was drawn open there and closed before it could move in would never
  // be gone: unseen, it would cover the window.
  const canOpen = useDeferredValue(true, false);
  useEffect(() => {
    if (!isOpen) return;
    const { style } = document.documentElement;
    style.setProperty(PANEL_WIDTH, `${width}px`);
    return () => void style.removeProperty(PANEL_WIDTH);
  }, [isOpen, width]);
  const panel = useClickBeside(isOpen && canOpen && !ask, close);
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
          // As it slides away it takes nothing more.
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
