/** Returns the last part of a path with either separator, because the path may come from another operating system. */
export const baseName = (path: string): string => path.slice(path.search(/[^/\\]*$/));
