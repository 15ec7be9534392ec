import { CircleAlert } from 'lucide-react';

/** What is wrong with a field and how to put it right; the `helperText` of a text field. */
export const FieldError = ({ text }: { readonly text: string }) => (
  <span style={{ display: 'flex', gap: 4 }}>
    <CircleAlert size={16} aria-hidden style={{ flexShrink: 0 }} />
    {text}
  </span>
);
