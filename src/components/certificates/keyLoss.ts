/** Said before a key is removed that has only been asked a certificate for. */
export const ANSWER_LOSS =
  'Сертификата в контейнере нет. Если удостоверяющий центр выпустит его по запросу с этим ключом, подписывать и расшифровывать им будет нельзя.';

/** Said before a private key is removed: texts of letters may have been kept, but nothing else. */
export const KEY_LOSS =
  'Документы и вложения писем, которые зашифрованы для этого сертификата, больше нельзя будет открыть.';
