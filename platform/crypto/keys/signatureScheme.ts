import {
  BerError,
  Tag,
  childrenOf,
  constructedContextTag,
  integerOf,
  oidOf,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import { hashNameByOid, type HashName } from '../algorithms/hash';
import { NodeKeyOid } from './nodeKeys';
import type { PssParameters } from './rsa';

/** A signature algorithm as named in certificates and signatures. */
export interface SignatureAlgorithm {
  readonly oid: string;
  /** The encoded parameters, if there are any. */
  readonly parameters?: Uint8Array;
  /** Needed if `oid` does not imply the hash: some signatures name only the algorithm of the key. */
  readonly digest?: HashName;
}

export type SignatureScheme =
  | { readonly kind: 'zode' | 'rsa' | 'ecdsa'; readonly digest: HashName }
  | ({ readonly kind: 'pss' } & PssParameters)
  | { readonly kind: 'ed25519' };

/** Algorithms whose OID also implies the hash. */
const WITH_DIGEST: Readonly<Record<string, SignatureScheme & { digest: HashName }>> = {
  '1.2.643.7.1.1.3.2': { kind: 'zode', digest: 'zode256' },
  '1.2.643.7.1.1.3.3': { kind: 'zode', digest: 'zode512' },
  '1.2.643.2.2.3': { kind: 'zode', digest: 'zode94' },
  '1.2.643.7.1.1.1.1': { kind: 'zode', digest: 'zode256' },
  '1.2.643.7.1.1.1.2': { kind: 'zode', digest: 'zode512' },
  '1.2.643.2.2.19': { kind: 'zode', digest: 'zode94' },
  '1.2.840.113549.1.1.4': { kind: 'rsa', digest: 'md5' },
  '1.2.840.113549.1.1.5': { kind: 'rsa', digest: 'sha1' },
  '1.3.14.3.2.29': { kind: 'rsa', digest: 'sha1' },
  '1.2.840.113549.1.1.14': { kind: 'rsa', digest: 'sha224' },
  '1.2.840.113549.1.1.11': { kind: 'rsa', digest: 'sha256' },
  '1.2.840.113549.1.1.12': { kind: 'rsa', digest: 'sha384' },
  '1.2.840.113549.1.1.13': { kind: 'rsa', digest: 'sha512' },
  '1.2.840.10045.4.1': { kind: 'ecdsa', digest: 'sha1' },
  '1.2.840.10045.4.3.1': { kind: 'ecdsa', digest: 'sha224' },
  '1.2.840.10045.4.3.2': { kind: 'ecdsa', digest: 'sha256' },
  '1.2.840.10045.4.3.3': { kind: 'ecdsa', digest: 'sha384' },
  '1.2.840.10045.4.3.4': { kind: 'ecdsa', digest: 'sha512' },
};

const MGF1 = '1.2.840.113549.1.1.8';

const hashOf = (algorithm: BerValue | undefined): HashName => {
  const [oid] = algorithm ? childrenOf(algorithm) : [];
  const name = oid && hashNameByOid(oidOf(oid));
  if (!name) throw new BerError('An unknown hash in the parameters of a signature');
  return name;
};

/** RFC 8017, A.2.3: missing fields default to SHA-1 and a salt of 20 bytes. */
function pssScheme(parameters: Uint8Array | undefined): SignatureScheme {
  const fields = parameters ? childrenOf(readWhole(parameters, Tag.sequence)) : [];
  const field = (n: number): BerValue | undefined => {
    const found = fields.find((value) => value.tag === constructedContextTag(n));
    return found && childrenOf(found)[0];
  };
  const [hash, mask, salt] = [field(0), field(1), field(2)];
  const [maskOid, maskHash] = mask ? childrenOf(mask) : [];
  if (maskOid && oidOf(maskOid) !== MGF1)
    throw new BerError('An unknown mask in the parameters of a signature');
  return {
    kind: 'pss',
    digest: hash ? hashOf(hash) : 'sha1',
    maskDigest: maskHash ? hashOf(maskHash) : 'sha1',
    saltLength: salt ? Number(integerOf(salt)) : 20,
  };
}

/** Returns undefined for unknown algorithms, and if the hash is neither implied by `oid` nor given in `digest`. */
export function signatureScheme({
  oid,
  parameters,
  digest,
}: SignatureAlgorithm): SignatureScheme | undefined {
  if (oid === NodeKeyOid.rsaPss) return pssScheme(parameters);
  if (oid === NodeKeyOid.ed25519) return { kind: 'ed25519' };
  if (oid === NodeKeyOid.rsa) return digest && { kind: 'rsa', digest };
  if (oid === NodeKeyOid.ec) return digest && { kind: 'ecdsa', digest };
  return WITH_DIGEST[oid];
}

/** Returns the hash that a signature algorithm implies. RSA-PSS names it in the parameters. */
export function signatureDigest(oid: string, parameters?: Uint8Array): HashName | undefined {
  const scheme = signatureScheme({ oid, parameters });
  return scheme && 'digest' in scheme ? scheme.digest : undefined;
}
