/**
 * A tab's full route is its screen's pattern with the tab's key in place of the last word:
 * "/processFileTab/:index" and the key 3 give "/processFileTab/:3".
 */
export const fullRoute = (pattern: string, key: string | number): string =>
  pattern.replace(/:[^/]*$/, () => `:${key}`);

/** The word that tells the screen: "processFileTab" of "/processFileTab/:3". */
export const routeFamily = (route: string): string => route.split('/')[1] ?? '';

/** What tells the tabs of one screen apart: "3" of "/processFileTab/:3" or "/newContact/3", "0" of "/documents". */
export const tabKey = (route: string): string => route.split('/').slice(2).join('/').replace(/^:/, '') || '0';
