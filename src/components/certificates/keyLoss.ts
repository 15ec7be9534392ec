/** Said before a private key is removed: texts of letters may have been kept, but nothing else. */
export const KEY_LOSS =
  'Документы и вложения писем, которые зашифрованы для этого сертификата, больше нельзя будет открыть.';
