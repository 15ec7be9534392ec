/*
 * Writes the text to the clipboard and swaps icon and title once the write has succeeded, until a
 * timer resets them.
 */
import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { AppIconButton } from './AppIconButton';

const THANKS_MS = 1500;

/** Copies a text to the clipboard and confirms it for a moment. */
export function CopyButton({ text }: { readonly text: string }) {
  const [copied, setCopied] = useState<string>();
  useEffect(() => {
    const timer = setTimeout(() => setCopied(undefined), THANKS_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  // Compares texts instead of keeping a flag, so a new `text` within the 1500 ms shows as not yet
  // copied.
  const isDone = copied === text;
  const Icon = isDone ? Check : Copy;
  return (
    <AppIconButton
      title={isDone ? 'Скопировано' : 'Скопировать'}
      icon={<Icon />}
      clickAction={() => void navigator.clipboard.writeText(text).then(() => setCopied(text))}
    />
  );
}
