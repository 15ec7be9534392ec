import { styled } from '@mui/material/styles';

/** Fields of a section in columns that stand under those of the other sections. A field may be two wide. */
export const Fields = styled('div')(({ theme: { look, typography } }) => ({
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 272fr) minmax(0, 144fr) minmax(0, 232fr) minmax(0, 200fr)',
  gap: '0 16px',
  // So that the captions stand at the height of the section's name.
  paddingTop: 8,
  // The error of a narrow field may reach below the next one.
  '& .MuiFormHelperText-root': { whiteSpace: 'nowrap' },
  '& > .wide': { gridColumn: 'span 2' },
  '& .MuiToggleButton-root': {
    ...typography.body2,
    height: look.size.field,
    fontWeight: 500,
    '&.Mui-selected': { backgroundColor: look.row.ticked },
  },
}));
