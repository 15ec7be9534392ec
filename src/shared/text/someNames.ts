/** Lists names in a sentence: the first `most`, and how many others there are. */
export const someNames = (names: readonly string[], most = 10): string =>
  names.slice(0, most).join(', ') + (names.length > most ? ` и ещё ${names.length - most}` : '');
