import { styled } from '@mui/material/styles';

/** The filter form below a search box. Beside each label is one wide field, or two fields with a word or a dash between them. */
export const FilterGrid = styled('form')(({ theme: { look, palette, typography } }) => ({
  display: 'grid',
  gridTemplateColumns: '140px minmax(0, 1fr) 24px minmax(0, 1fr)',
  alignItems: 'center',
  gap: '12px 0',
  padding: '20px 24px',
  ...typography.body2,
  color: palette.text.secondary,
  '& .between': { textAlign: 'center' },
  '& .wide': { gridColumn: '2 / -1' },
  '& .MuiInputBase-root': { width: '100%', height: look.size.field },
}));
