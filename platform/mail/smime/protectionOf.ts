import { structuredField, type Entity } from '../mime/fields';
import { beginningOf, type Stretch } from '../mime/LetterSource';

/** As it is written, which may be in a coded form; empty without one. */
export const fileNameOf = (entity: Entity): string =>
  structuredField(entity, 'content-type').params.name ??
  structuredField(entity, 'content-disposition').params.filename ??
  '';

/** Signed and encrypted documents look like letters, but for their names: letters have this one or none. */
export const isNamedAsFile = (entity: Entity): boolean => !/^(smime\.p7m)?$/i.test(fileNameOf(entity));

/** How an entity is protected: "signed beside" has its signature in a part of its own. Nothing for one that stands open. */
export async function protectionOf(
  entity: Entity,
): Promise<'signed beside' | 'signed' | 'enveloped' | undefined> {
  const { value, params } = structuredField(entity, 'content-type');
  const type = value.toLowerCase().replace('/x-', '/');
  if (type === 'multipart/signed' && /pkcs7-signature/i.test(params.protocol ?? '')) return 'signed beside';
  const isNamedSo = type === 'application/octet-stream' && /\.p7m$/i.test(fileNameOf(entity));
  return type === 'application/pkcs7-mime' || isNamedSo ? kindOf(entity.body) : undefined;
}

/** The first bytes of a structure name its type (RFC 5652). */
const KINDS = [
  ['06092a864886f70d010702', 'signed'],
  ['06092a864886f70d010703', 'enveloped'],
  ['060b2a864886f70d0109100117', 'enveloped'],
] as const;

async function kindOf(body: Stretch): Promise<'signed' | 'enveloped' | undefined> {
  const raw = await beginningOf(body, 200);
  const der = raw[0] === 0x30 ? raw : Buffer.from(raw.toString('latin1'), 'base64');
  const beginning = der.toString('hex', 0, 30);
  return KINDS.find(([oid]) => beginning.includes(oid))?.[1];
}
