import { styled } from '@mui/material/styles';

/** Flex row for the parts of a screen, such as its drawer, its list and a panel. Fills the remaining space. */
export const SideBySide = styled('div')({ flex: 1, display: 'flex', minWidth: 0, minHeight: 0 });

/** Flex column for the parts of a screen, such as a toolbar and its list. Fills the remaining space. */
export const Stacked = styled(SideBySide)({ flexDirection: 'column' });

/** The scrolling content of a panel, below its head. */
export const PanelBody = styled('div')(({ theme: { look, typography } }) => ({
  ...typography.body2,
  flex: 1,
  minHeight: 0,
  overflow: 'hidden auto',
  padding: `8px ${look.size.panelPadding}px ${look.size.panelPadding}px`,
  '.withPicture + &': { paddingTop: 0 },
  '.MuiTabs-root ~ &': { paddingTop: look.size.panelPadding },
  overflowWrap: 'anywhere',
}));
