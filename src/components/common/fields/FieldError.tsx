import { CircleAlert } from 'lucide-react';

/** What is wrong with a field and how to put it right; the `helperText` of a text field. */
export const FieldError = ({ text }: { readonly text: string }) => (
  <span style={{ display: 'flex', gap: 6 }}>
    <CircleAlert size={14} strokeWidth={2} aria-hidden style={{ flexShrink: 0, marginTop: 1 }} />
    {text}
  </span>
);
