/** Pixels of a template as points of a page: 96 and 72 an inch. */
export const points = (pixels: number): number => (pixels * 3) / 4;
