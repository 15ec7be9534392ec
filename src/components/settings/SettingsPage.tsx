import { styled } from '@mui/material/styles';

/** White page with the text aligned to the page title, and narrow enough to read. */
export const SettingsPage = styled('div')(({ theme: { look, palette } }) => ({
  flex: 1,
  minHeight: 0,
  overflowY: 'auto',
  padding: `24px 24px 24px ${look.size.textStart}px`,
  borderTop: `1px solid ${look.line.soft}`,
  backgroundColor: palette.background.paper,
  '& > *': { maxWidth: 720 },
}));
