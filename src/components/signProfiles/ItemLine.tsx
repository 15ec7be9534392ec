import { styled } from '@mui/material/styles';

/** A certificate or file: its picture, `.texts` that say what it is, and icon buttons for what can be done with it. */
export const ItemLine = styled('div')(({ theme: { look, palette, typography } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 12,
  minHeight: look.size.formRow,
  padding: '4px 0',
  '& > .texts': { flex: 1, minWidth: 0 },
  '& .note': { ...typography.caption, display: 'flex', color: palette.text.secondary },
  '& .broken': { color: palette.error.main },
}));
