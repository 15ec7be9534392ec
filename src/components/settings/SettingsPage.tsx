import { styled } from '@mui/material/styles';

/** A white page whose texts begin on the line of all titles and stay narrow enough to be read. */
export const SettingsPage = styled('div')(({ theme: { look, palette } }) => ({
  flex: 1,
  minHeight: 0,
  overflowY: 'auto',
  padding: `24px 24px 24px ${look.size.textStart}px`,
  borderTop: `1px solid ${look.line.soft}`,
  backgroundColor: palette.background.paper,
  '& > *': { maxWidth: 720 },
}));
