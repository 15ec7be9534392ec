import { styled } from '@mui/material/styles';

/** The form of a whole tab: `FormSection`s with lines between them. The `DialogButtonRow` is below the form. */
export const FormPage = styled('form')(({ theme: { look, palette } }) => ({
  flex: 1,
  minHeight: 0,
  overflowY: 'auto',
  container: 'form / inline-size',
  borderTop: `1px solid ${look.line.soft}`,
  backgroundColor: palette.background.paper,
  '&[hidden]': { display: 'none' },
  '& section': {
    padding: `7px 24px 8px ${look.size.textStart}px`,
    borderBottom: `1px solid ${look.line.soft}`,
    '&:last-of-type': { borderBottom: 0 },
  },
  // Sections inside a `FormSection` get no lines of their own.
  '& section section': { padding: 0, borderBottom: 0 },
}));
