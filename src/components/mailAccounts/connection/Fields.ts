import { styled } from '@mui/material/styles';

/** Fields of a section, in columns that are aligned with those of other sections. The class "wide" spans two columns. */
export const Fields = styled('div')(({ theme: { look, typography } }) => ({
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 272fr) minmax(0, 144fr) minmax(0, 232fr) minmax(0, 200fr)',
  gap: '0 16px',
  // Aligns the labels of the fields with the name of the section.
  paddingTop: 8,
  // An error message that is longer than its field does not wrap, but continues below the next field.
  '& .MuiFormHelperText-root': { whiteSpace: 'nowrap' },
  '& > .wide': { gridColumn: 'span 2' },
  '& .MuiToggleButton-root': {
    ...typography.body2,
    height: look.size.field,
    fontWeight: 500,
    '&.Mui-selected': { backgroundColor: look.row.ticked },
  },
}));
