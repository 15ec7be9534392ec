import { createHash } from 'node:crypto';
import {
  BerError,
  Tag,
  childrenOf,
  context,
  contextSet,
  expectTag,
  integerOf,
  readBer,
  readWhole,
  timeOf,
  type BerValue,
} from '../asn1/ber';
import { der, derInteger, derSequence, derTime } from '../asn1/der';
import { equalBytes } from '../bytes';
import { signatureAlgorithmOf, type PrivateKey } from '../keys/privateKey';
import {
  ExtensionOid,
  encodeExtensionValue,
  readAuthorityKeyId,
  readExtensions,
  type Extension,
} from './extensions';
import { readGeneralNames } from './generalNames';
import { keep } from './lazy';
import { friendlyName, nameText, sameName } from './names';
import {
  expectSameAlgorithm,
  readSigned,
  signStructure,
  type AlgorithmIdentifier,
  type SignedPart,
} from './signed';

export interface RevokedEntry {
  readonly time: Date;
  /** CRLReason by its number; 0, "unspecified", without one. 8 stands for "removed from the list" (delta lists). */
  readonly reason: number;
}

/** What a list says about the certificates that it covers; without the extension it covers all of its issuer. */
export interface ListScope {
  readonly onlyUserCertificates: boolean;
  readonly onlyAuthorityCertificates: boolean;
  readonly onlyAttributeCertificates: boolean;
  /** Covers only certain reasons: a certificate missing in it can still be revoked for another. */
  readonly onlySomeReasons: boolean;
  /** Holds certificates of other issuers as well. */
  readonly indirect: boolean;
}

export interface RevocationListData extends SignedPart {
  readonly der: Uint8Array;
  readonly version: number;
  /** DER of the Name. */
  readonly issuer: Uint8Array;
  readonly issuerName: string;
  readonly issuerFriendlyName: string;
  readonly thisUpdate: Date;
  readonly nextUpdate: Date | undefined;
  readonly extensions: ReadonlyMap<string, Extension>;
  readonly authorityKeyId: Uint8Array | undefined;
  /** Decimal text; an empty one without a number. */
  readonly crlNumber: string;
  /** Lists only the changes since an earlier list: it proves nothing on its own. */
  readonly isDelta: boolean;
  readonly scope: ListScope | undefined;
  /** SHA-1 of the whole list, 40 lower-case hexadecimal digits. */
  readonly thumbprint: string;
  /** The entry of a certificate, or undefined when the list does not hold it. */
  find(certificate: {
    readonly serialBytes: Uint8Array;
    readonly issuer: Uint8Array;
  }): RevokedEntry | undefined;
}
