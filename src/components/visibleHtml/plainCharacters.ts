/** Emoji may contain invisible characters that join them or change their colour. Everywhere else these characters are removed. */
const PICTOGRAPH = String.raw`\p{Extended_Pictographic}[\uFE0F\p{Emoji_Modifier}]?`;
const HIDING = new RegExp(
  String.raw`(?<kept>${PICTOGRAPH}(?:\u200D${PICTOGRAPH})*)|[\p{Default_Ignorable_Code_Point}\uFFF9-\uFFFC]|(?![\t\n\r])\p{Cc}|(?<=\p{M}{4})\p{M}+`,
  'gu',
);

/** Removes characters that are invisible or change the text direction, and accents that pile up over the lines around them. */
export const plainCharacters = (text: string): string =>
  text
    .replace(HIDING, (_, pictograph: string | undefined) => pictograph ?? '')
    .replaceAll('\u2800', '\u00a0');
