import { hashBytes, type HashName } from '../algorithms/hash';
import { digestNameOf } from '../keys/privateKey';
import { longTermEvidence } from '../provider/longTermEvidence';
import { provider } from '../provider/provider';
import { sendRequest, type ServiceConnection } from '../trust/http';
import { requestTimeStamp, type TimeStampToken } from '../trust/timeStamp';
import type { CertificateData } from '../x509/certificate';
import { digestContent } from './content';
import { encodeAttribute } from './evidence';
import { addSigner, contentToSign, makeSigner, type SignRequest } from './sign';
import { encodeSignedData, readSignedData, type SignedData } from './signedData';
import { AttributeOid, withUnsigned } from './signerInfo';
import { archiveDigest, evidenceBytes, makeHashIndex, type ArchivedSigner } from './stampImprints';

/** Hash for time stamps, and for references to certificates and revocation data. */
const STAMP_HASH: HashName = 'zode256';

/** The time stamps and revocation data that a new signature gets, and the services that provide them. */
export interface TimestampOptions {
  /** CAdES level. Levels above BES include the time stamps that they require. */
  readonly level: 'BES' | 'T' | 'XLT1' | 'A';
  readonly stampContent?: boolean;
  readonly stampSignature?: boolean;
  readonly timeStampService: ServiceConnection;
  /** Asked about the signer before the OCSP services that the certificate names. */
  readonly ocspService?: ServiceConnection;
  /** Cancels the wait for the services. */
  readonly signal?: AbortSignal;
}

export async function signWithStamps(request: SignRequest, order: TimestampOptions): Promise<SignedData> {
  if (request.withoutAttributes && (order.level !== 'BES' || order.stampContent)) {
    throw new Error('Для подписи CAdES нужны подписанные атрибуты');
  }
  const { level } = order;
  const keyHash = digestNameOf(request.privateKey);
  const content = contentToSign(request);
  const digests = new Map<HashName, Uint8Array>();
  const digestBy = (hash: HashName): Uint8Array => {
    const digest = digests.get(hash) ?? digestContent(content, hash);
    digests.set(hash, digest);
    return digest;
  };
  const stamp = async (oid: string, stamped: Uint8Array) =>
    encodeAttribute(oid, (await requestStamp(order, stamped)).der);

  const signedStamps: Uint8Array[] = [];
  if (order.stampContent) {
    signedStamps.push(await stamp(AttributeOid.contentTimeStamp, digestBy(STAMP_HASH)));
  }
  let signer = makeSigner(request, digestBy(keyHash), signedStamps);
  if (level !== 'BES' || order.stampSignature) {
    const token = await requestStamp(order, hashBytes(STAMP_HASH, signer.signature));
    expectRightTime(token, request.certificate);
    signer = withUnsigned(signer, encodeAttribute(AttributeOid.signatureTimeStamp, token.der));
  }
  if (level === 'XLT1' || level === 'A') {
    const { ocspService, signal } = order;
    const evidence = longTermEvidence(request, signer, { ocspService, hash: STAMP_HASH });
    signer = withUnsigned(signer, ...(await untilStopped(evidence, signal)));
    const stamped = hashBytes(STAMP_HASH, evidenceBytes(signer));
    signer = withUnsigned(signer, await stamp(AttributeOid.evidenceTimeStamp, stamped));
  }
  const signedData = addSigner(request, content, signer);
  if (level !== 'A') return signedData;
  return addArchiveStamp({ signedData, signer: signedData.signers.at(-1)! }, order, digestBy(STAMP_HASH));
}

const requestStamp = (
  { timeStampService, signal }: TimestampOptions,
  digest: Uint8Array,
): Promise<TimeStampToken> =>
  requestTimeStamp({
    service: timeStampService,
    hash: STAMP_HASH,
    digest,
    send: (request) => sendRequest({ ...request, signal, trustedRoots: provider().trustedRoots }),
  });

/** Rejects on abort. The requests continue, because their responses are cached for other signatures. */
function untilStopped<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const stop = (): void => reject(signal.reason as Error);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

/**
 * Throws if the certificate is valid by the local clock but not at the time of the stamp: later checks use that time and would
 * always fail. Accepts a certificate that has expired by the local clock, because the user already knows.
 */
function expectRightTime({ time }: TimeStampToken, { notBefore, notAfter }: CertificateData): void {
  const isInForce = (moment: Date): boolean => notBefore <= moment && moment <= notAfter;
  if (isInForce(new Date()) && !isInForce(time)) {
    throw new Error('Часы службы штампов времени или этого компьютера идут неверно');
  }
}

/** Adds an archive time stamp, which covers the whole signature. `contentDigest` must be made with `STAMP_HASH`. */
async function addArchiveStamp(
  archived: ArchivedSigner,
  order: TimestampOptions,
  contentDigest: Uint8Array,
): Promise<SignedData> {
  const { signedData, signer } = archived;
  const index = makeHashIndex(archived, STAMP_HASH);
  const digest = archiveDigest(archived, index, STAMP_HASH, contentDigest);
  const token = readSignedData((await requestStamp(order, digest)).der);
  const signers = token.signers.map((service) =>
    withUnsigned(service, encodeAttribute(AttributeOid.hashIndexV3, index)),
  );
  const stamped = withUnsigned(
    signer,
    encodeAttribute(AttributeOid.archiveTimeStampV3, encodeSignedData({ ...token, signers }, 'DER')),
  );
  return { ...signedData, signers: signedData.signers.map((one) => (one === signer ? stamped : one)) };
}
