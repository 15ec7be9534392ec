const NAMES: Readonly<Record<string, string>> = {
  signandencrypt: 'signAndEncrypt',
  startview: 'startView',
  sendmail: 'sendMail',
};

/**
 * Returns the name of a command's first step, such as "sendMail.parameters". Errors that belong to no other step are reported
 * under this name.
 */
export const parametersMethodOf = (command: string): string =>
  `${Object.hasOwn(NAMES, command) ? NAMES[command] : command}.parameters`;
