/** Returns the full route of a tab. For example, the pattern "/processFileTab/:index" and the key 3 give "/processFileTab/:3". */
export const fullRoute = (pattern: string, key: string | number): string =>
  pattern.replace(/:[^/]*$/, () => `:${key}`);

/** Returns the part of a route that identifies the screen: "processFileTab" in "/processFileTab/:3". */
export const routeFamily = (route: string): string => route.split('/')[1] ?? '';

/**
 * Returns the part of a route that identifies the tab within its screen: "3" in "/processFileTab/:3" or "/newContact/3". "0" if
 * there is none, as in "/documents".
 */
export const tabKey = (route: string): string => route.split('/').slice(2).join('/').replace(/^:/, '') || '0';
