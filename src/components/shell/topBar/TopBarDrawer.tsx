import Drawer from '@mui/material/Drawer';
import { styled } from '@mui/material/styles';
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { AppIconButton } from '../../common/AppIconButton';
import { unlessDoubleClick } from '../../common/unlessDoubleClick';

const PANEL_PX = 360;

const Head = styled('div')(({ theme: { look, typography } }) => ({
  ...typography.h6,
  flex: 'none',
  display: 'flex',
  alignItems: 'center',
  gap: 6,
  height: look.size.topBar,
  padding: '0 8px 0 24px',
  '& h2': { all: 'unset', flex: 1 },
}));

const Foot = styled('div')(({ theme: { look } }) => ({
  flex: 'none',
  display: 'flex',
  alignItems: 'center',
  height: look.size.topBar,
  padding: '0 24px',
  borderTop: `1px solid ${look.line.soft}`,
}));

interface TopBarDrawerProps {
  readonly isOpen: boolean;
  /** Also called on Escape and on a click beside the panel. */
  readonly close: () => void;
  readonly title: string;
  /** Icon buttons before the cross. */
  readonly actions?: ReactNode;
  readonly foot?: ReactNode;
  readonly children: ReactNode;
}

/** What a button of the top bar opens: a panel that hangs below the bar at the right edge of the window. */
export const TopBarDrawer = ({ isOpen, close, title, actions, foot, children }: TopBarDrawerProps) => (
  <Drawer
    anchor="right"
    open={isOpen}
    onClose={unlessDoubleClick(close)}
    slotProps={{
      backdrop: { invisible: true },
      paper: {
        'aria-label': title,
        sx: ({ look }) => ({
          width: PANEL_PX,
          top: look.size.tabStrip + look.size.topBar,
          bottom: 0,
          height: 'auto',
          borderRadius: `${look.radius.floating}px 0 0 ${look.radius.floating}px`,
        }),
      },
    }}
  >
    <Head>
      <h2>{title}</h2>
      {actions}
      <AppIconButton title="Закрыть" icon={<X />} clickAction={close} />
    </Head>
    {children}
    {foot && <Foot>{foot}</Foot>}
  </Drawer>
);
