import { hashNameByOid } from '../algorithms/hash';
import { readBer } from '../asn1/ber';
import { checkStamp, type StampQuestion } from '../cms/cades';
import type { CertificateId } from '../cms/certificateId';
import { digestContent, type Content, type Encoding, type PathOrBytes } from '../cms/content';
import {
  decryptBytes,
  decryptFile,
  encryptBytes,
  encryptFile,
  readRecipients,
  type EncryptRequest,
} from '../cms/envelopedData';
import { sign, type SignRequest } from '../cms/sign';
import { signWithStamps, type TimestampOptions } from '../cms/signWithStamps';
import { readSignedData, writeContent, writeSignedData, type SignedData } from '../cms/signedData';
import { readSignerInfo } from '../cms/signerInfo';
import { verifySigner, type SignerCheck } from '../cms/verifySigner';
import { parsePkcs8 } from '../keys/privateKey';
import { openWithoutKeys } from '../provider/provider';
import { sendRequest, type SendRequest, type ServiceConnection } from '../trust/http';
import { requestOcsp } from '../trust/ocsp';
import type { TimeStampRefusal } from '../trust/timeStamp';
import { parseCertificate } from '../x509/certificate';

export interface StampOrderMessage extends Omit<TimestampOptions, 'signal'> {
  readonly providerFolder: string;
}

export interface SignMessage {
  readonly signedData?: SignedData;
  readonly content?: Content;
  readonly detached: boolean;
  readonly withoutAttributes: boolean;
  readonly certificate: Uint8Array;
  readonly pkcs8: Uint8Array;
  readonly chain: readonly Uint8Array[];
  readonly stamps?: StampOrderMessage;
}

export interface VerifyMessage {
  readonly contentType: string;
  /** The encoded SignerInfo: faster to copy to the thread than the parsed one. */
  readonly signer: Uint8Array;
  readonly certificate: Uint8Array;
  readonly content?: Content;
}

export interface EncryptMessage extends Omit<EncryptRequest, 'recipients'> {
  readonly recipients: readonly Uint8Array[];
  /** Path of the output file. Without it, the result is returned as bytes. */
  readonly target?: string;
}

export interface DecryptMessage {
  readonly from: PathOrBytes;
  /** Path of the output file. Without it, the result is returned as bytes. */
  readonly target?: string;
  readonly keys: readonly { readonly certificate: Uint8Array; readonly pkcs8: Uint8Array }[];
  readonly refusal?: string;
}

export interface OcspMessage {
  readonly certificate: Uint8Array;
  readonly issuer: Uint8Array;
  readonly service?: ServiceConnection;
  /** PEM texts, for TLS connections. */
  readonly trustedRoots: readonly string[];
}

const certificates = (list: readonly Uint8Array[]) => list.map(parseCertificate);

const signRequest = ({ certificate, pkcs8, chain, stamps: _, ...rest }: SignMessage): SignRequest => ({
  ...rest,
  certificate: parseCertificate(certificate),
  privateKey: parsePkcs8(pkcs8),
  chain: certificates(chain),
});

/** Signs in the calling thread and ignores `stamps`, which need the network. */
export const signNow = (message: SignMessage): SignedData => sign(signRequest(message));

/**
 * The operations that threads run. Arguments and results are copied between threads, so they must be
 * structured-cloneable.
 */
export const threadFunctions = {
  read: (from: PathOrBytes): SignedData => readSignedData(from),

  async sign(message: SignMessage, signal?: AbortSignal): Promise<SignedData> {
    const { stamps, pkcs8 } = message;
    try {
      if (!stamps) return signNow(message);
      openWithoutKeys(stamps.providerFolder);
      return await signWithStamps(signRequest(message), { ...stamps, signal });
    } finally {
      pkcs8.fill(0);
    }
  },

  write(p: { signedData: SignedData; target: string; encoding: Encoding }): void {
    writeSignedData(p.signedData, p.target, p.encoding);
  },

  writeContent(p: { signedData: SignedData; target: string }): void {
    writeContent(p.signedData, p.target);
  },

  verify({ contentType, signer, certificate, content }: VerifyMessage): SignerCheck {
    return verifySigner({
      signedData: { contentType, content },
      signer: readSignerInfo(readBer(signer)),
      certificate: parseCertificate(certificate),
    });
  },

  /** Returns undefined if the hash algorithm (an OID) is unknown. */
  digest({ content, algorithm }: { content: Content; algorithm: string }): Uint8Array | undefined {
    const hash = hashNameByOid(algorithm);
    return hash && digestContent(content, hash);
  },

  /** Returns why a time stamp is invalid, or undefined if it is valid. */
  refuseStamp(question: StampQuestion): TimeStampRefusal | undefined {
    const verdict = checkStamp(question);
    return verdict.state === 'valid' ? undefined : verdict.reason;
  },

  encrypt({ recipients, target, ...message }: EncryptMessage): Uint8Array | void {
    const request = { ...message, recipients: certificates(recipients) };
    return target === undefined ? encryptBytes(request) : encryptFile(request, target);
  },

  /** Returns the BasicOCSPResponse (DER) from `service`, or else from an address in the certificate. */
  async askOcsp({ certificate, issuer, service, trustedRoots }: OcspMessage): Promise<Uint8Array> {
    const subject = { certificate: parseCertificate(certificate), issuer: parseCertificate(issuer) };
    const send: SendRequest = (request) => sendRequest({ ...request, trustedRoots });
    return (await requestOcsp({ ...subject, service, now: new Date(), send })).answer.der;
  },

  recipients: (from: PathOrBytes): CertificateId[] => readRecipients(from),

  decrypt({ from, target, keys, refusal }: DecryptMessage): Uint8Array | void {
    try {
      const opened = keys.map(({ certificate, pkcs8 }) => ({
        certificate: parseCertificate(certificate),
        privateKey: parsePkcs8(pkcs8),
      }));
      const request = { from, keys: opened, refusal };
      return target === undefined ? decryptBytes(request) : decryptFile(request, target);
    } finally {
      for (const { pkcs8 } of keys) pkcs8.fill(0);
    }
  },
};

export type ThreadFunctions = typeof threadFunctions;
