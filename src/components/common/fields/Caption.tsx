import { styled } from '@mui/material/styles';

/** What a field is called, above it. */
export const Caption = styled('label')(({ theme: { palette, typography } }) => ({
  ...typography.caption,
  marginBottom: 4,
  color: palette.text.secondary,
}));
