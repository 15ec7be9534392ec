/** Returns the error text, or undefined if the text is valid. */
type Check = (text: string) => string | undefined;

export const required =
  (missing: string, most = 256): Check =>
  (text) => {
    if (!text) return missing;
    return text.length > most ? `Максимальная длина – ${most} символов` : undefined;
  };

/** Accepts whole numbers from `least` to `most`, and an empty text. */
export const wholeNumber =
  (least: number, most: number, wrong: string): Check =>
  (text) =>
    text === '' || (/^\d+$/.test(text) && Number(text) >= least && Number(text) <= most) ? undefined : wrong;

/** Fields that both LDAP and CardDAV forms have. */
export const NAME_FIELD = {
  name: 'name',
  label: 'Название',
  placeholder: 'Название адресной книги',
  width: 640,
  errorOf: required('Введите название адресной книги'),
} as const;

export const USER_FIELD = {
  name: 'username',
  label: 'Имя пользователя',
  placeholder: 'user@example.ru',
  errorOf: required('Введите имя пользователя'),
} as const;

export const PASSWORD_FIELD = {
  name: 'password',
  label: 'Пароль',
  kind: 'password',
  errorOf: required('Введите пароль', 255),
} as const;
