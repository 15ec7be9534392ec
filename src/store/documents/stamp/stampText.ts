/** Typography of the stamp's text. Font size and letter spacing are in points. */
export const STAMP_TEXT = { fontSize: 11, letterSpacing: 0.25, lineHeight: 1.5 };

/** Between the border and the text, in points. */
export const STAMP_PADDING = { paddingVertical: 3, paddingHorizontal: 7.5 };
