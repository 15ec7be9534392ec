/** Returns the extension with its dot, or an empty text if there is none. */
export const extensionOf = (path: string): string => /\.[^./\\]*$/.exec(path)?.[0] ?? '';

export const withoutExtension = (path: string): string =>
  path.slice(0, path.length - extensionOf(path).length);
