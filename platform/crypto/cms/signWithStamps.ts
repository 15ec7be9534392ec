import { setTimeout } from 'node:timers/promises';
import { HttpError } from '../../http/HttpError';
import { hashBytes, type HashName } from '../algorithms/hash';
import { digestNameOf } from '../keys/privateKey';
import { equalBytes } from '../bytes';
import { hasJustAnswered, noteAnswer, noteSilence, wasJustSilent, wayTo } from '../threads/knownServices';
import { buildChain, validateChain, type ChainStores } from '../trust/chain';
import { inPem, sendRequest, type SendRequest, type ServiceConnection } from '../trust/http';
import { ON_HOLD, statusByList } from '../trust/listStatus';
import { requestOcsp, type OcspAnswer } from '../trust/ocsp';
import { revocationStatus } from '../trust/revocation';
import { parseTimeStampToken, requestTimeStamp, type TimeStampToken } from '../trust/timeStamp';
import type { CertificateData } from '../x509/certificate';
import { toDer } from '../x509/pem';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';
import { digestContent } from './content';
import { stampsOf } from './cades';
import { attribute, evidenceAttributes, type Proof } from './evidence';
import { addSigner, contentToSign, makeSigner, type SignRequest } from './sign';
import { encodeSignedData, readSignedData, type SignedData } from './signedData';
import { AttributeOid, withUnsigned, type SignerInfo } from './signerInfo';
import { archiveDigest, evidenceBytes, makeHashIndex, type ArchivedSigner } from './stampImprints';
import { findSignerCertificate } from './verifySigner';

const MAX_LIST_BYTES = 1 << 27;

/** Lists of large authorities have millions of bytes, and every signature would carry them: an OCSP answer is preferred to these. */
const HEAVY_BYTES = 100_000;

/** For answers that can be done without. */
const BRIEF_MS = 3000;

/** The hash by which stamps and references name what they cover. */
const STAMP_HASH: HashName = 'zode256';

/** The stamps and evidence that a new signature shall get, and who gives them. */
export interface StampOrder {
  /** Every level from T upwards brings its own stamps. */
  readonly level: 'BES' | 'T' | 'XLT1' | 'A';
  readonly stampContent?: boolean;
  readonly stampSignature?: boolean;
  readonly timeStampService: ServiceConnection;
  /** Without it the certificate's own addresses are asked. */
  readonly ocspService?: ServiceConnection;
  /** For the chains of the evidence. */
  readonly intermediates: readonly CertificateData[];
  readonly roots: readonly CertificateData[];
  readonly revocationLists?: readonly RevocationListData[];
  /** What an address has given just before, for a check or another file: it is not asked for that again. */
  readonly recentList?: (url: string, issuer: CertificateData) => RevocationListData | undefined;
  /** The last that it has given, however long ago: for when it gives nothing now. */
  readonly keptList?: (url: string, issuer: CertificateData) => RevocationListData | undefined;
  /** For services that were silent with another signature; as long as for all others when not given. */
  readonly patienceMs?: number;
  /** Ends the wait for the services. */
  readonly signal?: AbortSignal;
}

const isSilence = (error: unknown): error is HttpError =>
  error instanceof HttpError && error.failure === 'silence';

/**
 * Of each order, by proxy and address. Certificates of one authority often name the same address, and it may be that of the chosen
 * service, too.
 */
const silences = new WeakMap<StampOrder, Map<string, HttpError>>();

/** Whoever signs many files does not wait with each of them where there is another way. */
const SILENCE_MS = 5 * 60_000;

/**
 * For what a signature can do without, but misses in years to come: who was silent with another one is asked once a minute whether he is
 * back, and gets little time for an hour.
 */
const inHaste = (order: StampOrder): StampOrder => ({ ...order, patienceMs: BRIEF_MS });
const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

const isAwayForMoment = (service: ServiceConnection, error: unknown): boolean =>
  error instanceof HttpError && error.failure === 'connection' && hasJustAnswered(service, 30_000);

/** Those in which somebody was away who had just answered. */
const interrupted = new WeakSet<StampOrder>();

class RevokedError extends Error {}

/**
 * A service is started anew, or a computer changes its network, in the middle of a run: thousands of files would fail within seconds. Who
 * has not answered for longer is not waited for, and nobody is where another service answers.
 */
async function untilBack<T>(order: StampOrder, work: () => Promise<T>): Promise<T> {
  for (;;) {
    interrupted.delete(order);
    try {
      return await work();
    } catch (error) {
      if (!interrupted.has(order) || error instanceof RevokedError) throw error;
      await setTimeout(1000, undefined, { signal: order.signal }).catch(() => order.signal?.throwIfAborted());
    }
  }
}

/** Waits for nobody again who was silent before. */
function sender(order: StampOrder): SendRequest {
  const silent = silences.get(order) ?? new Map<string, HttpError>();
  silences.set(order, silent);
  const { signal, roots, patienceMs } = order;
  return async (request) => {
    const way = wayTo(request);
    const silence = silent.get(way);
    if (silence) throw silence;
    if (patienceMs && wasJustSilent(request, MINUTE_MS)) throw new Error('It was silent just now');
    const timeoutMs = (wasJustSilent(request, HOUR_MS) && patienceMs) || request.timeoutMs;
    try {
      const answer = await sendRequest({ ...request, timeoutMs, signal, trustedRoots: inPem(roots) });
      noteAnswer(request);
      return answer;
    } catch (error) {
      if (isSilence(error)) {
        silent.set(way, error);
        noteSilence(request);
      }
      if (isAwayForMoment(request, error)) interrupted.add(order);
      throw error;
    }
  };
}

export async function signWithStamps(request: SignRequest, order: StampOrder): Promise<SignedData> {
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
    attribute(oid, (await requestStamp(order, stamped)).der);

  const signedStamps: Uint8Array[] = [];
  if (order.stampContent) {
    signedStamps.push(await stamp(AttributeOid.contentTimeStamp, digestBy(STAMP_HASH)));
  }
  let signer = makeSigner(request, digestBy(keyHash), signedStamps);
  if (level !== 'BES' || order.stampSignature) {
    const token = await requestStamp(order, hashBytes(STAMP_HASH, signer.signature));
    expectRightTime(token, request.certificate);
    signer = withUnsigned(signer, attribute(AttributeOid.signatureTimeStamp, token.der));
  }
  if (level === 'XLT1' || level === 'A') {
    signer = withUnsigned(signer, ...(await gatherEvidence(request, order, signer)));
    const stamped = hashBytes(STAMP_HASH, evidenceBytes(signer));
    signer = withUnsigned(signer, await stamp(AttributeOid.evidenceTimeStamp, stamped));
  }
  const signedData = addSigner(request, content, signer);
  if (level !== 'A') return signedData;
  return addArchiveStamp({ signedData, signer: signedData.signers.at(-1)! }, order, digestBy(STAMP_HASH));
}

const requestStamp = (order: StampOrder, digest: Uint8Array): Promise<TimeStampToken> =>
  untilBack(order, () =>
    requestTimeStamp({ service: order.timeStampService, hash: STAMP_HASH, digest, send: sender(order) }),
  );

/**
 * The signer's certificate is judged as of this stamp for ever: outside its time, the signature would never be valid. Who signs
 * with one that has expired by our clock as well knows that.
 */
function expectRightTime({ time }: TimeStampToken, { notBefore, notAfter }: CertificateData): void {
  const isInForce = (moment: Date): boolean => notBefore <= moment && moment <= notAfter;
  if (isInForce(new Date()) && !isInForce(time)) {
    throw new Error('Часы службы штампов времени или этого компьютера идут неверно');
  }
}

/** Adds the stamp over everything; the digest of the content is made with the hash of the stamp. */
async function addArchiveStamp(
  archived: ArchivedSigner,
  order: StampOrder,
  contentDigest: Uint8Array,
): Promise<SignedData> {
  const { signedData, signer } = archived;
  const index = makeHashIndex(archived, STAMP_HASH);
  const digest = archiveDigest(archived, index, STAMP_HASH, contentDigest);
  const token = readSignedData((await requestStamp(order, digest)).der);
  const signers = token.signers.map((service) =>
    withUnsigned(service, attribute(AttributeOid.hashIndexV3, index)),
  );
  const stamped = withUnsigned(
    signer,
    attribute(AttributeOid.archiveTimeStampV3, encodeSignedData({ ...token, signers }, 'DER')),
  );
  return { ...signedData, signers: signedData.signers.map((one) => (one === signer ? stamped : one)) };
}

/**
 * The chain of the signer's certificate with a proof for each certificate below the root. What can be had about the
 * time-stamp service goes with it: its certificate too will have expired when the proof is needed.
 */
async function gatherEvidence(
  { certificate, chain: given = [] }: SignRequest,
  order: StampOrder,
  signer: SignerInfo,
): Promise<Uint8Array[]> {
  const { roots, revocationLists } = order;
  const intermediates = [...order.intermediates, ...given];
  const { chain, found } = await untilBack(order, () =>
    proveChain(certificate, { intermediates, roots }, order),
  );

  const helpers = found.flatMap(({ responder }) => responder ?? []);
  const more: Proof[] = [];
  const hasty = inHaste(order);
  for (const token of stampsOf(signer, 'signature').map(parseTimeStampToken)) {
    const service = findSignerCertificate(token.signedData, token.signedData.signers[0]!);
    if (!service) continue;
    const stores = { intermediates: [...order.intermediates, ...token.certificates], roots };
    const serviceChain = buildChain(service, { ...stores, revocationLists });
    const proven = await proveAuthorities(serviceChain, stores, hasty).catch(() => undefined);
    const links = proven?.chain ?? serviceChain;
    helpers.push(...links);
    more.push(...(proven?.found ?? []).map(({ proof }) => proof));
    for (const [i, link] of links.slice(0, proven ? 1 : -1).entries()) {
      // A signature can do without these proofs, but the stamps of a revoked service are worth nothing.
      const unlessWorthless = (error: unknown): undefined => {
        if (link === service && error instanceof RevokedError) throw error;
      };
      const issuer = links[i + 1];
      const proof = issuer && (await findProof(link, issuer, hasty, false).catch(unlessWorthless));
      if (proof) more.push(proof.proof);
    }
  }
  const proofs = found.map(({ proof }) => proof);
  return evidenceAttributes({ chain, proofs, helpers, more }, STAMP_HASH);
}

interface ProvenChain {
  readonly chain: readonly CertificateData[];
  /** One for each certificate below the root, in the same order. */
  readonly found: readonly Found[];
}

async function proveChain(
  certificate: CertificateData,
  stores: ChainStores,
  order: StampOrder,
): Promise<ProvenChain> {
  const chain = buildChain(certificate, { ...stores, revocationLists: order.revocationLists });
  const top = chain.at(-1)!;
  if (!top.isSelfSigned) throw new Error(`Не найден сертификат издателя «${top.issuerFriendlyName}»`);
  if (top === certificate) throw new Error('Самоподписанный сертификат нечем подтвердить');
  const own = await findProof(certificate, chain[1]!, order, true);
  const above = await proveAuthorities(chain, stores, order);
  return { chain: above.chain, found: [own, ...above.found] };
}

/**
 * Authorities are certified by several others, and anew for the same key: where one of these certificates does not hold or nothing is
 * to be had about it, another may lead to a root.
 */
async function proveAuthorities(
  chain: readonly CertificateData[],
  stores: ChainStores,
  order: StampOrder,
): Promise<ProvenChain> {
  const found: Found[] = [];
  for (const [i, authority] of chain.slice(1, -1).entries()) {
    try {
      found.push(await findProof(authority, chain[i + 2]!, order, false));
    } catch (error) {
      const without = (all: readonly CertificateData[]) =>
        all.filter(({ der }) => !equalBytes(der, authority.der));
      const others = { intermediates: without(stores.intermediates), roots: without(stores.roots) };
      const { revocationLists } = order;
      const other = validateChain({ ...others, certificate: chain[0]!, revocationLists, time: new Date() });
      // Only what nobody has told yet can be asked for.
      if (other.state === 'invalid' && other.reason !== 'revocationUnknown') throw error;
      const certificates = other.links.map((link) => link.certificate);
      return proveAuthorities(certificates, others, order).catch(() => {
        throw error;
      });
    }
  }
  return { chain, found };
}

interface Found {
  readonly proof: Proof;
  readonly responder?: CertificateData;
}

/** One that cannot be read to its end may. */
function mayHold(list: RevocationListData, certificate: CertificateData): boolean {
  try {
    return list.find(certificate) !== undefined;
  } catch {
    return true;
  }
}

/** The signer's proof is always an OCSP answer; for others a revocation list will do. */
async function findProof(
  certificate: CertificateData,
  issuer: CertificateData,
  order: StampOrder,
  isSigner: boolean,
): Promise<Found> {
  const { revocationLists = [], recentList, keptList } = order;
  const { ocspUrls, crlUrls } = certificate;
  const name = `«${certificate.subjectFriendlyName}»`;
  const revoked = new RevokedError(`Сертификат ${name} отозван`);
  const now = new Date();
  const question = { certificate, issuer, time: now, now };
  // For the signer lists are no proof, and checking large ones for each file takes long: they matter only when one names him.
  const isHeeded = !isSigner || revocationLists.some((list) => mayHold(list, certificate));
  const lists = isHeeded
    ? [...revocationLists, ...crlUrls.flatMap((url) => recentList?.(url, issuer) ?? [])]
    : [];
  const answers: OcspAnswer[] = [];
  /** What all together say: of a suspension, the newest tells whether it has ended. */
  const isSuspended = (): boolean => {
    const all = { revocationLists: lists, ocspResponses: answers, certificates: [] };
    const status = revocationStatus({ ...question, ...all });
    if (status.state === 'revoked' && status.reason !== ON_HOLD) throw revoked;
    return status.state === 'revoked';
  };
  const ask = async (service?: ServiceConnection, by = order): Promise<Found> => {
    const { answer, verdict } = await requestOcsp({
      certificate,
      issuer,
      service,
      now,
      revocationLists,
      send: sender(by),
    });
    answers.push(answer);
    // Of an authority, a newer list may tell that this has ended.
    if (isSuspended() || verdict.state === 'revoked') throw isSigner ? revoked : new Error(revoked.message);
    if (verdict.state === 'unknown') throw new Error(`Служба OCSP не знает сертификат ${name}`);
    return { proof: { kind: 'answer', der: answer.der }, responder: verdict.responder };
  };
  if (isSigner) {
    const { ocspService } = order;
    // Through a proxy or with a login it may have failed for another reason.
    const isOther = (url: string): boolean =>
      url !== ocspService?.url || Boolean(ocspService.proxy ?? ocspService.login);
    if (!ocspService || !certificate.ocspUrls.some(isOther)) return ask(ocspService);
    const isSilent = wasJustSilent(ocspService, SILENCE_MS);
    const askGiven = () => ask(ocspService);
    // The given one may serve other authorities alone.
    const [first, second] = isSilent ? [() => ask(), askGiven] : [askGiven, () => ask()];
    return first().catch((error: unknown) => {
      if (error === revoked) throw error;
      return second().catch((last: unknown) => {
        throw last === revoked || isSilent ? last : error;
      });
    });
  }

  const findIn = (): Found | undefined => {
    if (isSuspended()) return undefined;
    const [newest] = lists
      .filter((list) => statusByList(list, question).state === 'good')
      .sort((a, b) => b.thisUpdate.getTime() - a.thisUpdate.getTime());
    return newest && { proof: { kind: 'list', der: newest.der } };
  };
  const known = findIn();
  const isHeavy = known !== undefined && known.proof.der.length > HEAVY_BYTES && ocspUrls.length > 0;
  if (known && !isHeavy) return known;
  const askOwn = () => (isHeavy ? ask({ url: '', timeoutMs: BRIEF_MS }, inHaste(order)) : ask());
  let silence: HttpError | undefined;
  const note = (error: unknown): undefined => {
    if (error === revoked) throw error;
    if (isSilence(error)) silence = error;
  };
  const fetchFrom = async (url: string): Promise<Found | undefined> => {
    const list = await sender(order)({ url, maxBytes: MAX_LIST_BYTES })
      .then((answer) => parseRevocationList(toDer(answer)))
      .catch(note);
    if (list) lists.push(list);
    return findIn();
  };
  const findKept = (): Found | undefined => {
    lists.push(...crlUrls.flatMap((url) => keptList?.(url, issuer) ?? []));
    return findIn();
  };
  const places = [
    ...(ocspUrls.length > 0 ? [{ urls: ocspUrls, ask: () => askOwn().catch(note) }] : []),
    { urls: [], ask: findIn },
    ...crlUrls.map((url) => ({ urls: [url], ask: () => fetchFrom(url) })),
    { urls: [], ask: findKept },
  ];
  const patience = ({ urls }: { readonly urls: readonly string[] }): number =>
    urls.some((url) => wasJustSilent({ url }, SILENCE_MS)) ? 1 : 0;
  for (const place of places.sort((a, b) => patience(a) - patience(b))) {
    const found = await place.ask();
    if (found) return found;
  }
  if (isSuspended()) throw revoked;
  const nobodyTells = `Неизвестно, отозван ли сертификат ${name}`;
  // The next files of a run need not find that out again.
  throw silence ? new HttpError('silence', `${nobodyTells}: ${silence.message}`) : new Error(nobodyTells);
}
