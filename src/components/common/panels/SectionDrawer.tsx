import { styled } from '@mui/material/styles';
import { createContext, type ReactNode } from 'react';
import { useAppSelector } from '../../../store/state';
import { rovingTabIndexList } from '../keyboard/rovingTabIndexList';

/** Whether the drawer is wide enough for the texts of its entries. */
export const DrawerIsOpen = createContext(false);

const Drawer = styled('nav')(({ theme: { look, transitions } }) => ({
  flexShrink: 0,
  width: look.size.drawerNarrow,
  overflow: 'hidden',
  scrollbarWidth: 'thin',
  transition: transitions.create('width', { duration: 150, easing: transitions.easing.easeInOut }),
  '&.open': { width: look.size.drawerWide },
  '&:hover, &:focus-within': { overflowY: 'auto' },
  '& hr': { margin: '8px 24px 10px', border: 0, borderTop: `1px solid ${look.line.strong}` },
}));

/**
 * The drawer at the left of a section. Holds `SideBarListItem`s, with an `hr` between groups. A button in the top bar reduces the
 * drawers of all sections to a strip of icons.
 */
export const SectionDrawer = ({ children }: { readonly children: ReactNode }) => {
  const isOpen = useAppSelector(({ user }) => user.drawerIsOpen);
  return (
    <Drawer ref={rovingTabIndexList} className={isOpen ? 'open' : undefined} aria-label="Разделы">
      <DrawerIsOpen value={isOpen}>{children}</DrawerIsOpen>
    </Drawer>
  );
};
