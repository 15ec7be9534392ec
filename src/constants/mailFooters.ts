import { PRODUCT_PAGE } from './build';

export const PRODUCT_NAME = 'Кворвекс ГОСТ 3';
/** Before the product's name in the footer of a letter that is sent signed. */
export const SIGNED_IN = 'Отправлено и подписано в ';

const footer = (before: string) =>
  `<p>${before}<a href="${PRODUCT_PAGE}" target="_self">${PRODUCT_NAME}</a>&nbsp;</p>`;

/** Stands for the id of a signature: no signature, not even the one that the account always uses. */
export const NO_SIGNATURE = 'none';

/** The signature of a new mail account. */
export const DEFAULT_SIGN_HTML = footer('Отправлено из ');
export const SIGN_WITH_SIGNATURE_INFO_HTML = footer(SIGNED_IN);
