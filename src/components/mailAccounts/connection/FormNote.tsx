import { styled } from '@mui/material/styles';
import { CircleAlert } from 'lucide-react';

const Note = styled('p')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  alignItems: 'flex-start',
  gap: 8,
  margin: 0,
  padding: `12px 24px 12px ${look.size.textStart}px`,
  borderBottom: `1px solid ${look.line.soft}`,
  color: palette.error.main,
  whiteSpace: 'pre-line',
  '& svg': { flexShrink: 0, marginTop: 2 },
}));

/** Error message that concerns the whole form, not a single field. */
export const FormNote = ({ text }: { readonly text: string }) => (
  <Note role="alert">
    <CircleAlert size={16} strokeWidth={2} aria-hidden />
    {text}
  </Note>
);
