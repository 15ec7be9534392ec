/** So long nobody has read what has just come up by itself: a click was meant for what stood there before. */
export const UNREAD_MS = 500;
