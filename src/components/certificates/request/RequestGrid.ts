import { styled } from '@mui/material/styles';

/** Grid with up to three columns, aligned with the headings of the page. */
export const RequestGrid = styled('div')(({ theme: { look } }) => ({
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 404px)',
  alignItems: 'start',
  gap: '16px 24px',
  padding: `20px 24px 24px ${look.size.textStart}px`,
  '@container form (min-width: 800px)': { gridTemplateColumns: 'repeat(2, minmax(0, 404px))' },
  '@container form (min-width: 1200px)': { gridTemplateColumns: 'repeat(3, minmax(0, 404px))' },
}));
