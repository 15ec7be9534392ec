import { useMemo } from 'react';
import { NO_SIGNATURE } from '../../constants/mailFooters';
import type { MailSignature } from '../../types/mailAccount';
import { ChoiceField } from '../common/fields/ChoiceField';
import { bodyOf, cleanForEditing } from '../letter/cleanLetter';

const MOST_LETTERS = 60;

/** The first words of a signature. */
export function beginningOf(html: string): string {
  // The text alone has no line breaks: the last word of a line would join the first of the next.
  const spaced = html.replace(/<(br|\/p|\/div|\/li|\/td|\/h\d)\b/gi, ' $&');
  const text = (bodyOf(cleanForEditing(spaced)).textContent ?? '').trim().replace(/\s+/g, ' ');
  return text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text;
}

interface CustomSelectSignProps {
  readonly signatures: readonly MailSignature[];
  /** Of a signature; whatever is none of them means that there is none, or the usual one. */
  readonly value: string;
  /** Unless another is chosen, the letter ends with the signature that the account always uses. */
  readonly hasUsual?: boolean;
  readonly onChange: (id: string) => void;
}

/** Which of an account's signatures ends an automatic letter. */
export function CustomSelectSign({ signatures, value, hasUsual, onChange }: CustomSelectSignProps) {
  const notes = useMemo(
    () => Object.fromEntries(signatures.map(({ id, signTextHtml }) => [id, beginningOf(signTextHtml)])),
    [signatures],
  );
  const names = Object.fromEntries(signatures.map(({ id, name }) => [id, name]));
  const none = 'Без подписи';
  const choices =
    hasUsual && signatures.some((signature) => signature.default)
      ? { default: 'Подпись по умолчанию', [NO_SIGNATURE]: none, ...names }
      : { default: none, ...names };
  return (
    <ChoiceField
      label="Подпись"
      value={value in choices ? value : 'default'}
      choices={choices}
      notes={notes}
      onChange={onChange}
    />
  );
}
