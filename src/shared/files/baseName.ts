/** The last word of a path, which may come from another system. */
export const baseName = (path: string): string => path.slice(path.search(/[^/\\]*$/));
