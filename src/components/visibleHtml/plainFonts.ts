/**
 * Fonts for texts, as systems and offices have them. Others may show pictures or nothing for letters, and some are so high
 * that their ground covers the lines around.
 */
const FOR_TEXTS =
  /^(inter|arial|helvetica|calibri|cambria|candara|carlito|caladea|consolas|constantia|corbel|courier|georgia|garamond|tahoma|times|trebuchet|verdana|segoe ui|roboto|open sans|lato|montserrat|fira|ibm plex|source|pt |xo |golos|liberation|dejavu|noto (sans|serif)|ubuntu|cantarell|franklin|century|book antiqua|bookman|palatino|comic sans|impact|lucida|menlo|monaco|microsoft sans|ms sans|san francisco|sf pro|system-ui|ui-|-apple-system|blinkmacsystemfont|sans-serif|serif|monospace)/i;
const OTHERWISE = /math|symbol|emoji|icon|dingbat|handwriting|nastaliq|barcode/i;

/** Of the fonts that a text names those that show its letters; nothing when there is none. */
export const plainFonts = (families: string): string =>
  families
    .split(',')
    .map((family) => family.trim())
    .filter((family) => {
      const name = family.replace(/["']/g, '');
      return FOR_TEXTS.test(name) && !OTHERWISE.test(name);
    })
    .join(', ');
