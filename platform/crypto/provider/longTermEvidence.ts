import { stampsOf } from '../cms/cades';
import { evidenceAttributes, type Proof } from '../cms/evidence';
import type { SignRequest } from '../cms/sign';
import type { SignerInfo } from '../cms/signerInfo';
import { findSignerCertificate } from '../cms/verifySigner';
import type { HashName } from '../algorithms/hash';
import { gravestFault, type ChainLink } from '../trust/chain';
import type { ServiceConnection } from '../trust/http';
import { statusFromCrl } from '../trust/crlStatus';
import { checkOcspAnswer } from '../trust/ocsp';
import { chainFaultInWords } from '../trust/refusalsInWords';
import { parseTimeStampToken } from '../trust/timeStamp';
import type { CertificateData } from '../x509/certificate';
import { checkChain, checkChainOnline, hasPermanentFault } from './chainCheck';
import { provider } from './provider';

interface Found {
  readonly proof: Proof;
  readonly responder?: CertificateData;
}

/**
 * Returns the attributes that make a signature long-term: certificates and revocation data for the signer, and for
 * the time-stamp service as far as available, because its certificate expires as well.
 */
export async function longTermEvidence(
  { certificate, chain: companions = [] }: SignRequest,
  signer: SignerInfo,
  { ocspService, hash }: { readonly ocspService?: ServiceConnection; readonly hash: HashName },
): Promise<Uint8Array[]> {
  const { links } = checkChain({ certificate, companions });
  const issuer = links[1]?.certificate;
  // Send no requests to services of untrusted CAs.
  if (links.some(hasPermanentFault)) throw faultOf(links);
  if (!issuer) throw new Error('Самоподписанный сертификат нечем подтвердить');
  const own = await askAboutSigner(certificate, issuer, ocspService);
  const checked = await checkChainOnline({ certificate, companions });
  if (checked.state === 'invalid') throw faultOf(checked.links);
  const above = await findProofs(checked.links.slice(1));
  // Since the check, another process may have replaced the revocation list by one that cannot be used.
  if (above.includes(undefined)) throw faultOf(checked.links);

  const helpers: CertificateData[] = [];
  const ofServices: (Found | undefined)[] = [];
  for (const token of stampsOf(signer, 'signature').map(parseTimeStampToken)) {
    const service = findSignerCertificate(token.signedData, token.signedData.signers[0]!);
    if (!service) continue;
    const question = { certificate: service, companions: [...companions, ...token.certificates] };
    const { links: ofService } = await checkChainOnline({ ...question, purpose: 'timeStamping' });
    // Time stamps of a revoked service are worthless. Other faults are tolerated, as this evidence is optional.
    if (ofService[0]!.faults.includes('revoked')) throw faultOf(ofService.slice(0, 1));
    helpers.push(...ofService.map((link) => link.certificate));
    ofServices.push(...(await findProofs(ofService)));
  }
  const proofs = [own, ...above].flatMap((found) => found ?? []);
  const more = ofServices.flatMap((found) => found ?? []);
  return evidenceAttributes(
    {
      chain: checked.links.map((link) => link.certificate),
      proofs: proofs.map(({ proof }) => proof),
      helpers: [...proofs.flatMap(({ responder }) => responder ?? []), ...helpers],
      more: more.map(({ proof }) => proof),
    },
    hash,
  );
}

function faultOf(links: readonly ChainLink[]): Error {
  const { fault, at } = gravestFault(links) ?? { fault: 'revocationUnknown', at: 0 };
  const { certificate } = links[at]!;
  const silent = fault === 'revocationUnknown' && provider().revocationData.silentHost(certificate);
  return new Error(`${chainFaultInWords(fault, certificate)}${silent ? `: нет ответа от ${silent}` : ''}`);
}

async function askAboutSigner(
  certificate: CertificateData,
  issuer: CertificateData,
  service: ServiceConnection | undefined,
): Promise<Found> {
  const { answer, verdict } = await provider().revocationData.askNow(certificate, issuer, service);
  if (verdict.state !== 'good') throw new Error(chainFaultInWords('revoked', certificate));
  return { proof: { kind: 'answer', der: answer.der }, responder: verdict.responder };
}

/**
 * Finds proofs that the certificates are not revoked, except for the last one, which is the root in a complete chain.
 * Each proof is an OCSP response, or else the newest revocation list; undefined if there is neither.
 */
async function findProofs(links: readonly ChainLink[]): Promise<(Found | undefined)[]> {
  const { stores, revocationData } = provider();
  return Promise.all(
    links.slice(0, -1).map(async ({ certificate }, i) => {
      const issuer = links[i + 1]!.certificate;
      await revocationData.fetchAnswer(certificate, issuer);
      const now = new Date();
      const question = { certificate, issuer, time: now, now };
      const revocationLists = [...stores.revocationLists(), ...revocationData.lists];
      for (const answer of revocationData.ocspAnswers) {
        const verdict = checkOcspAnswer({ ...question, answer, revocationLists });
        if (verdict.state === 'good')
          return { proof: { kind: 'answer', der: answer.der }, responder: verdict.responder } as const;
      }
      const [list] = revocationLists
        .filter((one) => statusFromCrl(one, question).state === 'good')
        .sort((a, b) => b.thisUpdate.getTime() - a.thisUpdate.getTime());
      return list && ({ proof: { kind: 'list', der: list.der } } as const);
    }),
  );
}
