/** Converts pixels (96 per inch) to PDF points (72 per inch). */
export const points = (pixels: number): number => (pixels * 3) / 4;
