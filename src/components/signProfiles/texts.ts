/** Labels for the values that are stored in profiles. */

export const STANDARDS = {
  'CAdES-BES': 'CAdES-BES',
  'CAdES-T': 'CAdES-T',
  'CAdES-XLT1': 'CAdES-X Long Type 1',
  'CAdES-A': 'CAdES-A',
};

export const SIGN_ENCODINGS = { DER: 'DER', PEM: 'BASE-64' };

export const SIGN_TYPES = { attached: 'присоединенная', detached: 'отсоединенная' };

export const SIGN_EXTENSIONS = { sig: '.sig', p7s: '.p7s', sgn: '.sgn', sign: '.sign', bin: '.bin' };

export const FILE_ENCODINGS = { DER: 'DER', 'BASE-64': 'BASE-64' };

export const ALGORITHMS = {
  ZODE_28147: 'ГОСТ 28147-89',
  ZODE_R3412_2015_M: 'ГОСТ Р 34.12-2015 Магма',
  ZODE_R3412_2015_K: 'ГОСТ Р 34.12-2015 Кузнечик',
};

/** Returns `value` if the table has it, else the first key. Signing and encryption treat unknown values in the same way. */
export const keyOrFirst = <Key extends string>(table: Readonly<Record<Key, string>>, value = ''): Key =>
  value in table ? (value as Key) : (Object.keys(table)[0] as Key);
