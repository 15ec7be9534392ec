import {
  Tag,
  childrenOf,
  constructedContextTag,
  expectTag,
  integerOf,
  oidOf,
  type BerValue,
} from '../asn1/ber';
import { der, derInteger, derOid, derSequence, derSetOf } from '../asn1/der';
import { publicKeyOfPrivate, type PrivateKey } from '../keys/privateKey';
import { parsePublicKey, type PublicKey } from '../keys/publicKey';
import { encodeExtension, readExtensions, type Extension, type TypedExtension } from './extensions';
import { nameText } from './names';
import { readSigned, signStructure, verifySigned, type SignedPart } from './signed';

/** A PKCS#10 certificate request. */
export interface RequestData extends SignedPart {
  readonly der: Uint8Array;
  /** As stored: 0 stands for version 1, the only one. */
  readonly version: number;
  /** DER of the Name. */
  readonly subject: Uint8Array;
  readonly subjectName: string;
  readonly publicKey: PublicKey;
  /** Extensions requested for the new certificate. */
  readonly extensions: ReadonlyMap<string, Extension>;
}

const EXTENSION_REQUEST = '1.2.840.113549.1.9.14';
/** OID that older Windows programs use for the attribute with the requested extensions. */
const EXTENSION_REQUEST_OLD = '1.3.6.1.4.1.311.2.1.14';

function requestedExtensions(attributes: BerValue | undefined): Map<string, Extension> {
  for (const attribute of attributes ? childrenOf(attributes) : []) {
    const [type, values] = childrenOf(expectTag(attribute, Tag.sequence));
    const oid = oidOf(expectTag(type, Tag.oid));
    if (oid === EXTENSION_REQUEST || oid === EXTENSION_REQUEST_OLD) {
      return readExtensions(childrenOf(expectTag(values, Tag.set))[0]);
    }
  }
  return new Map();
}

/** Parses a request in DER. `verifyRequest` checks its signature. */
export function parseRequest(requestDer: Uint8Array): RequestData {
  const { fields, ...signed } = readSigned(requestDer);
  const [version, subject, spki, attributes] = fields;
  const name = expectTag(subject, Tag.sequence).raw;
  return {
    ...signed,
    der: requestDer,
    version: Number(integerOf(expectTag(version, Tag.integer))),
    subject: name,
    subjectName: nameText(name),
    publicKey: parsePublicKey(expectTag(spki, Tag.sequence).raw),
    extensions: requestedExtensions(attributes && expectTag(attributes, constructedContextTag(0))),
  };
}

/** Whether the request is signed with the key that it contains. */
export const verifyRequest = (request: RequestData): boolean => verifySigned(request, request.publicKey);

export interface RequestFields {
  /** DER of the Name. */
  readonly subject: Uint8Array;
  readonly key: PrivateKey;
  readonly extensions?: readonly TypedExtension[];
  readonly version?: number;
}

/** Makes and signs a request. Returns its DER. */
export function buildRequest({ subject, key, extensions = [], version = 0 }: RequestFields): Uint8Array {
  const attributes =
    extensions.length > 0
      ? [derSequence(derOid(EXTENSION_REQUEST), derSetOf([derSequence(...extensions.map(encodeExtension))]))]
      : [];
  const info = derSequence(
    derInteger(version),
    subject,
    publicKeyOfPrivate(key).spki,
    der(constructedContextTag(0), ...attributes),
  );
  return signStructure(info, key);
}
