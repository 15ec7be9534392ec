import { requestMain } from './requestMain';

/** Opens a link in the default browser, or a "mailto:" link in the default mail program. */
export const openExternalLink = (url: string): void => {
  requestMain('goToLink', url).catch((error: unknown) => console.error(error));
};
