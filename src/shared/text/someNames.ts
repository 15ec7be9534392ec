/** Names in a sentence: of many the first ones, and how many there are beside them. */
export const someNames = (names: readonly string[], most = 10): string =>
  names.slice(0, most).join(', ') + (names.length > most ? ` и ещё ${names.length - most}` : '');
