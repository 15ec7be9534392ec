/**
 * Common text fonts of systems and office programs. Other fonts may show pictures or nothing instead of the text, or are so high
 * that their background covers the lines around them.
 */
const FOR_TEXTS =
  /^(inter|arial|helvetica|calibri|cambria|candara|carlito|caladea|consolas|constantia|corbel|courier|georgia|garamond|tahoma|times|trebuchet|verdana|segoe ui|roboto|open sans|lato|montserrat|fira|ibm plex|source|pt |xo |golos|liberation|dejavu|noto (sans|serif)|ubuntu|cantarell|franklin|century|book antiqua|bookman|palatino|comic sans|impact|lucida|menlo|monaco|microsoft sans|ms sans|san francisco|sf pro|system-ui|ui-|-apple-system|blinkmacsystemfont|sans-serif|serif|monospace)/i;
const OTHERWISE = /math|symbol|emoji|icon|dingbat|handwriting|nastaliq|barcode/i;

/** Returns those fonts of a `font-family` list that are allowed, or an empty string if there are none. */
export const plainFonts = (families: string): string =>
  families
    .split(',')
    .map((family) => family.trim())
    .filter((family) => {
      const name = family.replace(/["']/g, '');
      return FOR_TEXTS.test(name) && !OTHERWISE.test(name);
    })
    .join(', ');
