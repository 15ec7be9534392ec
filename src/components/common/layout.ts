import { styled } from '@mui/material/styles';

/** Parts of a screen side by side, such as its drawer, its list and a panel; takes the room that is left. */
export const SideBySide = styled('div')({ flex: 1, display: 'flex', minWidth: 0, minHeight: 0 });

/** Parts of a screen below each other, such as a toolbar and its list; takes the room that is left. */
export const Stacked = styled(SideBySide)({ flexDirection: 'column' });

/** What scrolls below the head of a panel. */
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
