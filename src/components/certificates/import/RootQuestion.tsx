import type { ImportQuestion } from '../../../store/certificates/certificatesState';
import type { ImportAnswer } from '../../../store/certificates/importCertificate';
import { readableNames } from '../../../shared/text/readableNames';

interface RootQuestionProps {
  readonly question: Extract<ImportQuestion, { about: 'root' }>;
  readonly form: string;
  readonly answer: (answer: ImportAnswer) => void;
}

/** A root vouches for everybody: the user has to know what he agrees to, and by what to tell the right one. */
export const RootQuestion = ({ question, form, answer }: RootQuestionProps) => {
  const { certificate, service } = question;
  return (
    <form
      id={form}
      onSubmit={(event) => {
        event.preventDefault();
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
