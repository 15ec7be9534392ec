import Button from '@mui/material/Button';
import { type ReactNode, useId, useState } from 'react';
import type { ImportQuestion } from '../../../store/certificates/certificatesState';
import { answerImport, type ImportAnswer } from '../../../store/certificates/importCertificate';
import { useAppSelector } from '../../../store/state';
import { selectErrorRoute } from '../../../store/user/selectors';
import { DialogFrame } from '../../common/dialogs/DialogFrame';
import { PasswordQuestion } from './PasswordQuestion';
import { RootQuestion } from './RootQuestion';
import { StoreQuestion } from './StoreQuestion';

/** Asks what an import has to know: where the certificate belongs, or the password of a file with a key. */
export function CertificateImportDialog() {
  const question = useAppSelector((state) => {
    const { importQuestion } = state.certificate;
    return importQuestion?.route === selectErrorRoute(state) ? importQuestion : undefined;
  });
  // While the dialog fades away it keeps its text.
  const [last, setLast] = useState<ImportQuestion>();
  if (question && question !== last) setLast(question);
  const [answered, setAnswered] = useState<ImportQuestion>();
  const form = useId();
  const shown = question ?? last;
  if (!shown) return null;

  const answer = (given: ImportAnswer): void => {
    setAnswered(shown);
    answerImport(given);
  };
  const frame = (title: string, children: ReactNode, accept = 'Применить') => (
    <DialogFrame
      // Each question has its own button in focus: whoever presses Enter twice must not answer two.
      key={shown.about}
      isOpen={question !== undefined}
      close={() => answerImport()}
      title={title}
      actions={
        <>
          <Button variant="outlined" autoFocus={shown.about === 'root'} onClick={() => answerImport()}>
            Отмена
          </Button>
          {/* Keys take a moment to be put away; then the dialog closes or asks again. */}
          <Button variant="contained" type="submit" form={form} disabled={answered === shown}>
            {accept}
          </Button>
        </>
      }
    >
      {children}
    </DialogFrame>
  );
  switch (shown.about) {
    case 'store':
      return frame('Импорт сертификата', <StoreQuestion question={shown} {...{ form, answer }} />);
    case 'password':
      return frame('Ввод пароля', <PasswordQuestion question={shown} {...{ form, answer }} />);
    case 'root':
      return frame(
        'Доверенный корневой сертификат',
        <RootQuestion question={shown} {...{ form, answer }} />,
        'Доверять',
      );
  }
}
