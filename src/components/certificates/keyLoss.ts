/**
 * Warning before a private key is deleted. It does not mention the texts of letters, because these may be stored decrypted and
 * stay readable.
 */
export const KEY_LOSS =
  'Документы и вложения писем, которые зашифрованы для этого сертификата, больше нельзя будет открыть.';
