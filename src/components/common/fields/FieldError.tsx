import { CircleAlert } from 'lucide-react';

/** The error message of a field, with an icon. Usually placed in a `FormHelperText`. */
export const FieldError = ({ text }: { readonly text: string }) => (
  <span style={{ display: 'flex', gap: 6 }}>
    <CircleAlert size={14} strokeWidth={2} aria-hidden style={{ flexShrink: 0, marginTop: 1 }} />
    {text}
  </span>
);
