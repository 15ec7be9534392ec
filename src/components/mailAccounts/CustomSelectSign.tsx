import { useMemo } from 'react';
import type { MailSignature } from '../../types/mailAccount';
import { ChoiceField } from '../common/ChoiceField';
import { bodyOf, cleanForEditing } from '../letter/cleanLetter';

const MOST_LETTERS = 60;

/** The first words of a signature. */
export function beginningOf(html: string): string {
  // Lines would run into one another.
  const spaced = html.replace(/<(br|\/p|\/div|\/li|\/td|\/h\d)\b/gi, ' $&');
  const text = (bodyOf(cleanForEditing(spaced)).textContent ?? '').trim().replace(/\s+/g, ' ');
  return text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text;
}

interface CustomSelectSignProps {
  readonly signatures: readonly MailSignature[];
  /** Of a signature; whatever is none of them means that there is none. */
  readonly value: string;
  readonly onChange: (id: string) => void;
}

/** Which of an account's signatures ends an automatic letter. */
export function CustomSelectSign({ signatures, value, onChange }: CustomSelectSignProps) {
  const notes = useMemo(
    () => Object.fromEntries(signatures.map(({ id, signTextHtml }) => [id, beginningOf(signTextHtml)])),
    [signatures],
  );
  const names = Object.fromEntries(signatures.map(({ id, name }) => [id, name]));
  return (
    <ChoiceField
      label="Подпись"
      value={value in names ? value : 'default'}
      choices={{ default: 'Без подписи', ...names }}
      notes={notes}
      onChange={onChange}
    />
  );
}
