import { styled } from '@mui/material/styles';

/** The label above a field. */
export const Caption = styled('label')(({ theme: { palette, typography } }) => ({
  ...typography.caption,
  marginBottom: 4,
  color: palette.text.secondary,
}));
