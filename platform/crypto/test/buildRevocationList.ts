/** Builds revocation lists that openssl cannot make: with any dates, scope and issuer. */
import { Tag, constructedContextTag } from '../asn1/ber';
import { der, derInteger, derSequence, derTime } from '../asn1/der';
import { joinBytes } from '../bytes';
import { signatureAlgorithmOf, type PrivateKey } from '../keys/privateKey';
import { ExtensionOid, encodeExtension, type TypedExtension } from '../x509/extensions';
import { encodeGeneralName } from '../x509/generalNames';
import { signStructure } from '../x509/signed';

interface NewEntry {
  readonly serial: bigint;
  readonly time: Date;
  /** CRLReason by its number. */
  readonly reason?: number;
  /** DER of the Name. Only in indirect lists: the issuer of this certificate and of those in the entries after it. */
  readonly issuer?: Uint8Array;
}

interface RevocationListFields {
  /** DER of the Name. */
  readonly issuer: Uint8Array;
  readonly thisUpdate: Date;
  readonly nextUpdate: Date;
  readonly number: number | bigint;
  readonly revoked: readonly NewEntry[];
  readonly extensions?: readonly TypedExtension[];
  /** The issuer's private key. */
  readonly signer: PrivateKey;
}

const plain = (oid: string, value: Uint8Array): Uint8Array =>
  encodeExtension({ oid, critical: false, value });

function encodeEntry({ serial, time, reason, issuer }: NewEntry): Uint8Array {
  const extensions: Uint8Array[] = [];
  if (reason) extensions.push(plain(ExtensionOid.crlReason, der(Tag.enumerated, Uint8Array.of(reason))));
  if (issuer) {
    const value = derSequence(encodeGeneralName({ kind: 'directory', name: issuer }));
    extensions.push(encodeExtension({ oid: ExtensionOid.certificateIssuer, critical: true, value }));
  }
  const rest = extensions.length > 0 ? [derSequence(...extensions)] : [];
  return derSequence(derInteger(serial), derTime(time), ...rest);
}

/** Returns the DER of a signed revocation list, version 2. */
export function buildRevocationList(fields: RevocationListFields): Uint8Array {
  const entries = fields.revoked.map(encodeEntry);
  const tbs = derSequence(
    derInteger(1),
    signatureAlgorithmOf(fields.signer).der,
    fields.issuer,
    derTime(fields.thisUpdate),
    derTime(fields.nextUpdate),
    ...(entries.length > 0 ? [derSequence(joinBytes(entries))] : []),
    der(
      constructedContextTag(0),
      derSequence(
        plain(ExtensionOid.crlNumber, derInteger(fields.number)),
        ...(fields.extensions ?? []).map(encodeExtension),
      ),
    ),
  );
  return signStructure(tbs, fields.signer);
}
