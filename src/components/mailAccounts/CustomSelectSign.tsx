import { useMemo } from 'react';
import { NO_MAIL_SIGNATURE } from '../../constants/mailFooters';
import type { MailSignature } from '../../types/mailAccount';
import { ChoiceField } from '../common/fields/ChoiceField';
import { bodyOf, cleanForEditing } from '../letter/cleanLetter';

const MOST_LETTERS = 60;

/** Returns the first words of a mail signature as plain text. */
export function signatureExcerpt(html: string): string {
  // `textContent` has no line breaks, so words of different lines need a space between them.
  const spaced = html.replace(/<(br|\/p|\/div|\/li|\/td|\/h\d)\b/gi, ' $&');
  const text = (bodyOf(cleanForEditing(spaced)).textContent ?? '').trim().replace(/\s+/g, ' ');
  return text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text;
}

interface CustomSelectSignProps {
  readonly signatures: readonly MailSignature[];
  /**
   * Id of a signature, or `NO_MAIL_SIGNATURE`. Any other value, such as "default", means the default signature of the account if
   * `hasUsual` is set, otherwise none.
   */
  readonly value: string;
  /** Also offers the default signature of the account. */
  readonly hasUsual?: boolean;
  readonly onChange: (id: string) => void;
}

/** Field for choosing the mail signature of automatic letters. */
export function CustomSelectSign({ signatures, value, hasUsual, onChange }: CustomSelectSignProps) {
  const notes = useMemo(
    () => Object.fromEntries(signatures.map(({ id, signTextHtml }) => [id, signatureExcerpt(signTextHtml)])),
    [signatures],
  );
  const names = Object.fromEntries(signatures.map(({ id, name }) => [id, name]));
  const none = 'Без подписи';
  const choices =
    hasUsual && signatures.some((signature) => signature.default)
      ? { default: 'Подпись по умолчанию', [NO_MAIL_SIGNATURE]: none, ...names }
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
