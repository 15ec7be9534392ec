import { structuredField, type Entity } from '../mime/fields';
import { beginningOf, type SourceRange } from '../mime/LetterSource';

/** The file name as written, possibly still encoded; empty if there is none. */
export const fileNameOf = (entity: Entity): string =>
  structuredField(entity, 'content-type').params.name ??
  structuredField(entity, 'content-disposition').params.filename ??
  '';

/**
 * Whether a part has the file name of a document. Signed and encrypted documents have the same types as protected letters, but
 * mail programs call letters "smime.p7m" or give them no name.
 */
export const isNamedAsFile = (entity: Entity): boolean => !/^(smime\.p7m)?$/i.test(fileNameOf(entity));

/** How a letter or part is protected; undefined if it is not. "signed beside" means that the signature is a separate part. */
export async function protectionOf(
  entity: Entity,
): Promise<'signed beside' | 'signed' | 'enveloped' | undefined> {
  const { value, params } = structuredField(entity, 'content-type');
  const type = value.toLowerCase().replace('/x-', '/');
  if (type === 'multipart/signed' && /pkcs7-signature/i.test(params.protocol ?? '')) return 'signed beside';
  const isNamedSo = type === 'application/octet-stream' && /\.p7m$/i.test(fileNameOf(entity));
  return type === 'application/pkcs7-mime' || isNamedSo ? kindOf(entity.body) : undefined;
}

/** CMS structures (RFC 5652) begin with the OID of their type. */
const KINDS = [
  ['06092a864886f70d010702', 'signed'],
  ['06092a864886f70d010703', 'enveloped'],
  ['060b2a864886f70d0109100117', 'enveloped'],
] as const;

async function kindOf(body: SourceRange): Promise<'signed' | 'enveloped' | undefined> {
  const raw = await beginningOf(body, 200);
  const der = raw[0] === 0x30 ? raw : Buffer.from(raw.toString('latin1'), 'base64');
  const beginning = der.toString('hex', 0, 30);
  return KINDS.find(([oid]) => beginning.includes(oid))?.[1];
}
