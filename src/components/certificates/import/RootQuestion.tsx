/*
 * Puts the decision to trust a root certificate before the user, and answers with the ROOT store
 * on submit. If `service` is defined, the text names it as the one asking; otherwise it says that
 * the user is adding the certificate.
 */
import type { ImportQuestion } from '../../../store/certificates/certificatesState';
import type { ImportAnswer } from '../../../store/certificates/importCertificate';
import { readableNames } from '../../../shared/text/readableNames';

interface RootQuestionProps {
  readonly question: Extract<ImportQuestion, { about: 'root' }>;
  readonly form: string;
  readonly answer: (answer: ImportAnswer) => void;
}

/** Explains what it means to trust a root certificate, and shows the thumbprint so that the user can verify it. */
export const RootQuestion = ({ question, form, answer }: RootQuestionProps) => {
  const { certificate, service } = question;
  return (
    <form
      id={form}
      onSubmit={(event) => {
        event.preventDefault();
        // No store is chosen here, as the question is only yes or no. Refusal goes through the
        // cancel button of CertificateImportDialog, which answers with no argument.
        answer({ store: 'ROOT' });
      }}
    >
      {service === undefined ? (
        <>Вы добавляете «{certificate.subjectFriendlyName}» в доверенные корневые центры.</>
      ) : (
        <>
          <b>{readableNames(service)}</b> просит считать «{certificate.subjectFriendlyName}» доверенным
          корневым центром.
        </>
      )}{' '}
      Тогда программа будет доверять всем сертификатам, которые он выпустит: и подписям людей, и серверам.
      <p style={{ overflowWrap: 'anywhere' }}>Отпечаток: {certificate.hash}</p>
      Соглашайтесь, только если такой же отпечаток опубликовал сам центр.
    </form>
  );
};
