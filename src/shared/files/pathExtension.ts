/** With its dot; an empty text for a name without one. */
export const extensionOf = (path: string): string => /\.[^./\\]*$/.exec(path)?.[0] ?? '';

export const withoutExtension = (path: string): string =>
  path.slice(0, path.length - extensionOf(path).length);
