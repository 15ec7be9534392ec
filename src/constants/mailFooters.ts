import { PRODUCT_PAGE } from './build';

const footer = (before: string) =>
  `<p>${before}<a href="${PRODUCT_PAGE}" target="_self">Кворвекс ГОСТ 3</a>&nbsp;</p>`;

/** The signature of a new mail account. */
export const DEFAULT_SIGN_HTML = footer('Отправлено из ');
/** The footer of a letter that is sent signed. */
export const SIGN_WITH_SIGNATURE_INFO_HTML = footer('Отправлено и подписано в ');
