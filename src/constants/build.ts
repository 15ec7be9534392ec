import { version } from '../../package.json';

/** What a build can switch; set as environment variables when it is made. */
const variables: Record<string, string | undefined> = import.meta.env;

/** Keeps all data beside the program, for use from a removable disk. */
export const IS_PORTABLE = variables.VITE_PORTABLE === 'on';
/** Gives the program folders of its own, so that it stands beside the released one. */
export const BETA = variables.VITE_BETA === 'on';
export const APP_WITH_MAIL = variables.VITE_MAIL !== 'none';
export const APP_VERSION: string = version;

/** Where the links of the mail footers and of the page about the program lead. */
export const PRODUCT_PAGE = variables.VITE_PRODUCT_PAGE ?? 'https://quorvex.example/';
export const INFORMATION_MAIL = variables.VITE_INFORMATION_MAIL ?? 'info@quorvex.example';
export const SUPPORT_MAIL = variables.VITE_SUPPORT_MAIL ?? 'support@quorvex.example';
/** HTTPS address that takes the user's rating; empty in a build that collects none. */
export const URL_APP_EVALUATION = variables.VITE_EVALUATION_URL ?? '';
export const TOKEN_APP_EVALUATION = variables.VITE_EVALUATION_TOKEN ?? '';
/**
 * A word in the addresses of a CardDAV service that shows its address books as lists of files and takes no changes to a
 * card that is there; empty for none.
 */
export const CARDDAV_FILE_LISTING_MARKER = variables.VITE_CARDDAV_FILE_LISTING_MARKER ?? '';
