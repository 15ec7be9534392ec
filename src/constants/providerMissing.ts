/** There are no certificates and keys then, and nothing can be signed or opened. */
export const PROVIDER_MISSING =
  'Папка криптопровайдера недоступна. Проверьте права на папку данных и перезапустите приложение';
