/** Converts pixels (96 per inch) to PDF points (72 per inch). */
export const pixelsToPoints = (pixels: number): number => (pixels * 3) / 4;
