import { PRODUCT_PAGE } from './build';

export const PRODUCT_NAME = 'Кворвекс ГОСТ 3';
export const SIGNED_FOOTER_PREFIX = 'Отправлено и подписано в ';

const footer = (before: string) =>
  `<p>${before}<a href="${PRODUCT_PAGE}" target="_self">${PRODUCT_NAME}</a>&nbsp;</p>`;

/**
 * Value in place of a signature id for automatic replies without a mail signature. If the id is missing, a reply gets the default
 * signature of the account.
 */
export const NO_MAIL_SIGNATURE = 'none';

/** Initial text of new mail signatures. Each new account starts with such a signature. */
export const DEFAULT_SIGN_HTML = footer('Отправлено из ');
export const SIGN_WITH_SIGNATURE_INFO_HTML = footer(SIGNED_FOOTER_PREFIX);
