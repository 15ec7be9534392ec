/*
 * Turns a question raised before sending into a confirmation dialog. The kind of the question
 * selects an entry in a table of texts, and its details are passed to that entry to build the
 * paragraphs. Whether the entry has an `accept` label decides if the dialog offers two buttons or
 * only the way back to the letter. Agreeing hands the question back to the parent, which owns it
 * and decides what follows.
 */
import { withFullStop } from '../../shared/text/withFullStop';
import type { QuestionKind, SendQuestion } from '../../store/mail/drafts/checkBeforeSending';
import { PROVIDER_MISSING } from '../../constants/providerMissing';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { useLastDefined } from '../common/dialogs/useLastDefined';

/**
 * One entry of the table below. `messages` is a function because some texts depend on the details
 * of the question.
 */
interface Texts {
  readonly title: string;
  readonly messages: (details: readonly string[]) => readonly string[];
  /** Label of the button that sends the letter anyway. If undefined, the user can only return to the letter. */
  readonly accept?: string;
}

const HOW_TO_CHOOSE = 'Выберите сертификат в настройках почтового аккаунта, на вкладке «Безопасность».';

/**
 * The `Record` type makes the compiler demand an entry for each `QuestionKind`, so a new kind
 * cannot be left without texts.
 */
const TEXTS: Readonly<Record<QuestionKind, Texts>> = {
  provider: {
    title: 'Отсутствует криптопровайдер',
    // This kind has no `accept`, so the letter cannot be sent from this dialog.
    messages: () => [
      'Невозможно подписать и/или зашифровать сообщение.',
      `${PROVIDER_MISSING}.`,
      'Или отключите подпись и/или шифрование в настройке "Безопасность".',
    ],
  },
  otherCertificates: {
    title: 'Чужой или недействительный сертификат',
    // Each doubt is a paragraph of its own, and their number picks the pronoun: one gives «него»,
    // two or more give «них».
    messages: (doubts) => [...doubts, `Зашифровать письмо для ${doubts.length > 1 ? 'них' : 'него'}?`],
    accept: 'Зашифровать',
  },
  noPersonCert: {
    title: 'Отсутствует сертификат',
    messages: () => [
      'Не найден личный сертификат электронной подписи.',
      HOW_TO_CHOOSE,
      'Отправить это письмо без электронной подписи?',
    ],
    accept: 'Отправить',
  },
  personCertStatus: {
    title: 'Сертификат недействителен',
    // The first sentence and the reasons form one paragraph, so each reason goes through
    // `withFullStop` before they are joined with spaces. Without reasons only the first sentence
    // remains.
    messages: (reasons) => [
      ['Личный сертификат недействителен.', ...reasons.map(withFullStop)].join(' '),
      HOW_TO_CHOOSE,
      'Использовать сертификат для подписи письма? ',
    ],
    accept: 'Использовать',
  },
  notForSender: {
    title: 'Отсутствует сертификат',
    messages: () => [
      'Сертификат почтового аккаунта не найден, и вы не сможете прочитать это письмо после отправки.',
      HOW_TO_CHOOSE,
      'Всё равно отправить?',
    ],
    accept: 'Отправить',
  },
  isEmpty: {
    title: 'Пустое письмо',
    messages: () => ['Отправить письмо без темы и содержимого?'],
    accept: 'Отправить',
  },
};

interface SendQuestionsProps {
  readonly question: SendQuestion | undefined;
  /**
   * Called only for a kind with an `accept` label, and only while `question` is still defined.
   */
  readonly agree: (question: SendQuestion) => void;
  readonly close: () => void;
}

/** Asks what the user has to decide before a letter is sent. */
export function SendQuestions({ question, agree, close }: SendQuestionsProps) {
  // The texts come from `shown`, but visibility and the answer depend on `question` itself, so a
  // question that has been withdrawn cannot be agreed to.
  const shown = useLastDefined(question);
  // `isEmpty` merely supplies texts for renders before the first question, when the dialog is
  // hidden. Without `accept`, the main button becomes the way back, its action does nothing, and
  // the second button gets no label.
  const { title, messages, accept } = TEXTS[shown?.question ?? 'isEmpty'];
  return (
    <ConfirmDialog
      showDialog={question !== undefined}
      closeDialog={close}
      title={title}
      messages={messages(shown?.details ?? [])}
      successText={accept ?? 'Вернуться к письму'}
      successAction={() => accept && question && agree(question)}
      failureText={accept && 'Вернуться к письму'}
      failureAction={() => {}}
    />
  );
}
