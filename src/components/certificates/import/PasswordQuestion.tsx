/*
 * Asks for the password of a pfx file and passes it to `answer`. The accept button sits in the
 * frame of CertificateImportDialog and reaches this form through the id in `form`. The error text
 * and the effect both depend on a repeated question being a new object.
 */
import { useEffect, useRef, useState } from 'react';
import { baseName } from '../../../shared/files/baseName';
import type { ImportQuestion } from '../../../store/certificates/certificatesState';
import type { ImportAnswer } from '../../../store/certificates/importCertificate';
import { FileName } from '../../common/text/FileName';
import { PasswordField } from '../../common/fields/PasswordField';

interface PasswordQuestionProps {
  readonly question: Extract<ImportQuestion, { about: 'password' }>;
  readonly form: string;
  readonly answer: (answer: ImportAnswer) => void;
}

export function PasswordQuestion({ question, form, answer }: PasswordQuestionProps) {
  const [password, setPassword] = useState('');
  /** The question in which the user has last typed. Its error is hidden, because the user is already correcting the password. */
  const [corrected, setCorrected] = useState<ImportQuestion>();
  // Compares by identity. After typing under question A, `corrected` is A and the error is hidden.
  // If that password fails too and question B arrives, `corrected` is still A, so the error shows
  // again.
  const isWrong = question.isWrong && corrected !== question;
  const element = useRef<HTMLFormElement>(null);
  useEffect(() => {
    const field = question.isWrong && element.current?.querySelector('input');
    if (!field) return;
    // Selects the wrong password, so that typing replaces it.
    field.focus();
    field.select();
  }, [question]);
  return (
    <form
      ref={element}
      id={form}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        answer({ password });
      }}
    >
      <p style={{ margin: '0 0 16px', overflowWrap: 'anywhere' }}>
        <FileName name={baseName(question.path)} />
      </p>
      <PasswordField
        label="Введите пароль от pfx-контейнера:"
        placeholder="Пароль"
        autoFocus
        value={password}
        error={isWrong ? 'Неверный пароль' : undefined}
        onChange={(text) => {
          setPassword(text);
          setCorrected(question);
        }}
      />
    </form>
  );
}
