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

/** Asks for the store of an imported certificate, for the password of a PKCS#12 file, or whether to trust a root certificate. */
export function CertificateImportDialog() {
  const question = useAppSelector((state) => {
    const { importQuestion } = state.certificate;
    return importQuestion?.route === selectErrorRoute(state) ? importQuestion : undefined;
  });
  // Keeps the text of the dialog while it fades away.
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
      // Opens a new dialog for each kind of question. The accept button then loses the focus, so that pressing Enter twice does
      // not answer two questions.
      key={shown.about}
      isOpen={question !== undefined}
      close={() => answerImport()}
      title={title}
      actions={
        <>
          <Button variant="outlined" autoFocus={shown.about === 'root'} onClick={() => answerImport()}>
            Отмена
          </Button>
          {/* Disabled after a click, because importing keys takes a moment. Then the dialog closes or asks again. */}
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
