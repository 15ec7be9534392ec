/**
 * Names of the program's sections in notices and in the journal. The filter of the journal offers only the first four: while it
 * is active, entries of all other sections are hidden.
 */
export const SECTION = {
  mail: 'Почта',
  contacts: 'Контакты',
  certificates: 'Сертификаты',
  documents: 'Документы',
  program: 'Кворвекс ГОСТ',
  api: 'Кворвекс API',
  about: 'О программе',
  settings: 'Настройки',
  journal: 'Журнал событий',
  letters: 'Сообщения',
  mailAccounts: 'MailAccounts',
  documentsAndMail: 'Документы|Почта',
  none: '',
} as const;

export type Section = (typeof SECTION)[keyof typeof SECTION];
