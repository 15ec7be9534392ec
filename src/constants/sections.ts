/**
 * Sections of the program, as records and the journal name them. The first four can be chosen in the journal's filter, which
 * shows none of the others.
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
