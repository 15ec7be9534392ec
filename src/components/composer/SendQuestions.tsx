import type { Obstacle } from '../../store/mail/drafts/checkBeforeSending';
import { PROVIDER_MISSING } from '../../constants/providerMissing';
import { ConfirmDialog } from '../common/ConfirmDialog';

type Question = Extract<Obstacle, { question: unknown }>['question'];

const TEXTS: Readonly<
  Record<Question, { readonly title: string; readonly messages: readonly string[]; readonly accept?: string }>
> = {
  provider: {
    title: 'Отсутствует криптопровайдер',
    messages: [
      'Невозможно подписать и/или зашифровать сообщение.',
      `${PROVIDER_MISSING}.`,
      'Или отключите подпись и/или шифрование в настройке "Безопасность".',
    ],
  },
  noPersonCert: {
    title: 'Отсутствует сертификат',
    messages: [
      'Не найден личный сертификат электронной подписи.',
      'Отправить это письмо без электронной подписи?',
    ],
    accept: 'Отправить',
  },
  personCertStatus: {
    title: 'Сертификат недействителен',
    messages: ['Личный сертификат недействителен.', 'Использовать сертификат для подписи письма? '],
    accept: 'Использовать',
  },
  isEmpty: {
    title: 'Пустое письмо',
    messages: ['Отправить письмо без темы и содержимого?'],
    accept: 'Отправить',
  },
};

interface SendQuestionsProps {
  readonly question: Question | undefined;
  readonly agree: (question: Question) => void;
  readonly close: () => void;
}

/** What the user has to decide before a letter goes. */
export function SendQuestions({ question, agree, close }: SendQuestionsProps) {
  const { title, messages, accept } = TEXTS[question ?? 'isEmpty'];
  return (
    <ConfirmDialog
      showDialog={question !== undefined}
      closeDialog={close}
      title={title}
      messages={messages}
      successText={accept ?? 'Вернуться к письму'}
      successAction={() => accept && question && agree(question)}
      failureText={accept && 'Вернуться к письму'}
      failureAction={() => {}}
    />
  );
}
