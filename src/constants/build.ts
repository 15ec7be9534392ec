import { version } from '../../package.json';

/** Build options, set as environment variables at build time. */
const variables: Record<string, string | undefined> = import.meta.env;

/** Stores all data in the program folder, for use from a removable disk. */
export const IS_PORTABLE = variables.VITE_PORTABLE === 'on';
/** Uses separate data folders, so that a beta version can be installed beside the released one. */
export const BETA = variables.VITE_BETA === 'on';
export const APP_WITH_MAIL = variables.VITE_MAIL !== 'none';
export const APP_VERSION: string = version;

/** Target of the links in mail footers and on the About screen. */
export const PRODUCT_PAGE = variables.VITE_PRODUCT_PAGE ?? 'https://quorvex.example/';
export const INFORMATION_MAIL = variables.VITE_INFORMATION_MAIL ?? 'info@quorvex.example';
export const SUPPORT_MAIL = variables.VITE_SUPPORT_MAIL ?? 'support@quorvex.example';
/** HTTPS address that receives the user's rating of the program; empty if the build collects no ratings. */
export const URL_APP_EVALUATION = variables.VITE_EVALUATION_URL ?? '';
export const TOKEN_APP_EVALUATION = variables.VITE_EVALUATION_TOKEN ?? '';
/**
 * If the URL of a CardDAV account contains this text, its server lists contacts as plain files and cannot change them: a changed
 * contact is saved as a new file, and the old file is deleted. Empty if there is no such server.
 */
export const CARDDAV_FILE_LISTING_MARKER = variables.VITE_CARDDAV_FILE_LISTING_MARKER ?? '';
