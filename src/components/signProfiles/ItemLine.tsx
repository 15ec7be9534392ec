import { styled } from '@mui/material/styles';

/** Line for a certificate or file: an icon, a description in `.texts`, and icon buttons. */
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
