import { styled } from '@mui/material/styles';

/** Fields side by side, each with its `width`. Those that do not fit wrap to the next line. */
export const FieldRow = styled('div')({
  display: 'flex',
  flexWrap: 'wrap',
  gap: '4px 12px',
  padding: '4px 0 8px',
});
