import type { ErrorMsg } from '../types/errors';

const NO_RIGHTS = 'Не хватает прав на файл или папку';
const NOT_FOUND = 'Файл или папка не найдены';
const NO_SPACE = 'На диске нет места';

/** What the system complains of, by its codes. */
const BY_CODE: Readonly<Record<string, string>> = {
  EACCES: NO_RIGHTS,
  EPERM: NO_RIGHTS,
  EROFS: 'На этот диск нельзя записывать',
  ENOSPC: NO_SPACE,
  EDQUOT: NO_SPACE,
  'database or disk is full': NO_SPACE,
  ENOENT: NOT_FOUND,
  ENOTDIR: NOT_FOUND,
  ENAMETOOLONG: 'Слишком длинное имя файла',
  EBUSY: 'Файл занят другой программой',
};

/** A sentence, which may begin with the name of a server: "ldap.office.ru не отвечает". */
const SENTENCE = /^([А-ЯЁ]|[\w.:[\]-]+ [а-яё])/;

/**
 * Why something has failed, in one sentence for the user. The title of a record says only what has; its text leads from the
 * failing function to the cause, and what is not in Russian is for the journal.
 */
export function causeInWords({ title, text = '' }: ErrorMsg): string | undefined {
  const steps = text.split(': ');
  const code = steps.find((step) => step in BY_CODE);
  if (code) return BY_CODE[code];
  const sentences = steps.filter((step) => SENTENCE.test(step));
  // Some records say once more what has failed before they say why.
  return sentences.find((sentence) => !sentence.startsWith('Не удалось ')) ?? sentences[0] ?? title;
}

/** Nothing more can be stored until the user makes room. */
export const isDiskFull = (error: ErrorMsg): boolean => causeInWords(error) === NO_SPACE;
