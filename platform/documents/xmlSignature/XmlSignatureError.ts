/** Names of algorithms are shorter. Without a limit, a document could put any text of its own into the message. */
const MOST_LETTERS = 100;

/** Quotes a name from the document for use in a message. */
export const quoted = (name: string): string => {
  const text = name.replace(/\s+/g, ' ');
  return `«${text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text}»`;
};

/** Thrown if a signature cannot be checked. It is then neither valid nor invalid. The message is for the user. */
export class XmlSignatureError extends Error {
  override name = 'XmlSignatureError';
}
