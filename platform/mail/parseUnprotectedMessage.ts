/*
 * Splits the letter once and passes the same entity to two checks for protection; readMessage runs
 * only if neither finds any.
 */
import { splitEntity } from './mime/fields';
import { wholeOf, type LetterSource } from './mime/LetterSource';
import { readMessage } from './mime/readMessage';
import type { ParsedMessage } from './parseMessage';
import { unwrapGatewayNotice } from './smime/unwrapGatewayNotice';
import { protectionOf } from './smime/protectionOf';

/** Like `parseMessage`, but without cryptography: returns undefined if the letter is signed or encrypted. */
export async function parseUnprotectedMessage(
  letter: LetterSource,
  folder: string,
): Promise<ParsedMessage | undefined> {
  const entity = await splitEntity(await wholeOf(letter));
  if ((await protectionOf(entity)) || (await unwrapGatewayNotice(entity))) return undefined;
  // These flags complete the result to the type that parseMessage returns. False means here that
  // there was nothing to verify or decrypt, not that it failed.
  return {
    ...(await readMessage(entity.fields, entity.body, folder)),
    isSigned: false,
    verifyResult: false,
    isEncrypted: false,
    decryptResult: false,
  };
}
