/** Width of one character in pixels, by text style. Used to estimate how many chips fit into a row. */
export const LETTER_WIDTH = { B2: 8 } as const;

/** Shades of the avatar colours. Only their number is used, in the hash by which `getAvatarStyle` picks the colours. */
export const AVATAR_SHADE_LIST = [200, 300, 400, 500, 600, 700, 800] as const;
