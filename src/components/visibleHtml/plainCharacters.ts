/** Pictographs may hold signs that join them or give them their colours. Everywhere else these are dropped. */
const PICTOGRAPH = String.raw`\p{Extended_Pictographic}[\uFE0F\p{Emoji_Modifier}]?`;
const HIDING = new RegExp(
  String.raw`(?<kept>${PICTOGRAPH}(?:\u200D${PICTOGRAPH})*)|\p{Default_Ignorable_Code_Point}|(?![\t\n\r])\p{Cc}|(?<=\p{M}{4})\p{M}+`,
  'gu',
);

/** A text without signs that nobody sees, that turn its direction, or that pile up over the lines around it. */
export const plainCharacters = (text: string): string =>
  text
    .replace(HIDING, (_, pictograph: string | undefined) => pictograph ?? '')
    .replaceAll('\u2800', '\u00a0');
