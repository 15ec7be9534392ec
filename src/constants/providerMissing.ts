/**
 * Shown if the folder of the crypto provider cannot be accessed. Without its certificates and keys, nothing can be signed or
 * decrypted.
 */
export const PROVIDER_MISSING =
  'Папка криптопровайдера недоступна. Проверьте права на папку данных и перезапустите приложение';
