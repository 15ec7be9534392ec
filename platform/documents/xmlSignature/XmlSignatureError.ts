/** The longest name of an algorithm has fewer letters. Others could make the message a letter of their own. */
const MOST_LETTERS = 100;

/** Something that the document names, in a message. */
export const quoted = (name: string): string => {
  const text = name.replace(/\s+/g, ' ');
  return `«${text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text}»`;
};

/** A signature that cannot be checked, which says nothing for or against it; the message is for the user. */
export class XmlSignatureError extends Error {
  override name = 'XmlSignatureError';
}
