const NAMES: Readonly<Record<string, string>> = {
  signandencrypt: 'signAndEncrypt',
  startview: 'startView',
  sendmail: 'sendMail',
};

/** The first step of a command, by its word in lower case; it also answers for all that has no step of its own. */
export const parametersMethodOf = (command: string): string =>
  `${Object.hasOwn(NAMES, command) ? NAMES[command] : command}.parameters`;
