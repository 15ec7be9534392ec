import { styled } from '@mui/material/styles';

/** A tab that is a form: `FormSection`s with a line between them, above a `DialogButtonRow`. */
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
  // What a section shows may have sections of its own.
  '& section section': { padding: 0, borderBottom: 0 },
}));
