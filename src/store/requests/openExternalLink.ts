import { requestMain } from './requestMain';

/** In the system's browser, or in its mail program. */
export const openExternalLink = (url: string): void => {
  requestMain('goToLink', url).catch((error: unknown) => console.error(error));
};
