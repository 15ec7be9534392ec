/** A signature that cannot be checked, which says nothing for or against it; the message is for the user. */
export class XmlSignatureError extends Error {
  override name = 'XmlSignatureError';
}
