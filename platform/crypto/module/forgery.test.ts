/*
 * Checks that a mathematically correct signature is not mistaken for a trusted one, and that time
 * stamps and revocation evidence count only for the signature they were made for. Signatures are
 * made directly with the internal signing functions, encoded, and read back through the public
 * module. The provider is shared by the tests and trusts the first world, except while evidence
 * for another world is being collected.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { sign } from '../cms/sign';
import { encodeSignedData, type SignedData } from '../cms/signedData';
import { signWithStamps } from '../cms/signWithStamps';
import { AttributeOid, withUnsigned, type SignerInfo } from '../cms/signerInfo';
import { cms, configureProvider, utils } from '../index';
import { parsePkcs8 } from '../keys/privateKey';
import {
  TestAuthority,
  forgedWorld,
  serveWorld,
  testWorld,
  type Holder,
  type TestWorld,
} from '../test/openssl';
import { aProviderFolder, done, trustWorld } from '../test/providerFolder';
import { parseCertificate } from '../x509/certificate';

const { StampType } = cms;
const CONTENT = Buffer.from('Договор на миллион');

let world: TestWorld;
let homeMade: TestWorld;
/**
 * Collects the shutdown functions of the servers started along the way, which run together after
 * the last test.
 */
const closing: (() => Promise<void>)[] = [];

beforeAll(() => {
  world = testWorld();
  homeMade = forgedWorld();
  trustOnly(world);
});
afterAll(() => Promise.all(closing.map((close) => close())));
afterEach(() => vi.useRealTimers());

function trustOnly(theWorld: TestWorld): void {
  configureProvider(aProviderFolder());
  trustWorld(theWorld);
}

const signRequest = (holder: Holder, enclosed: readonly Holder[] = []) => ({
  content: { kind: 'bytes', bytes: CONTENT } as const,
  certificate: parseCertificate(holder.certificate),
  privateKey: parsePkcs8(holder.key),
  chain: enclosed.map(({ certificate }) => parseCertificate(certificate)),
});

/**
 * Starts the stamp and OCSP services of the given world and trusts that world while signing. The
 * ordinary trust is restored in finally, so even a failed signing does not leave the other root
 * trusted for later tests.
 */
async function signWithEvidence(
  theWorld: TestWorld,
  holder: Holder,
  level: 'T' | 'XLT1',
): Promise<SignedData> {
  const services = await serveWorld(theWorld);
  closing.push(services.close);
  const { root, issuer } = theWorld;
  trustOnly(theWorld);
  return signWithStamps(signRequest(holder, [issuer, root]), {
    level,
    timeStampService: { url: services.stampUrl },
    ocspService: { url: services.ocspUrl },
  }).finally(() => trustOnly(world));
}

/**
 * Passes the signature through its encoding, so the tests see what a recipient would read. The
 * result isValid covers the signature only; trust in the signer is asked for separately.
 */
async function load(signedData: SignedData): Promise<{ data: cms.SignedData; isValid: boolean }> {
  const data = new cms.SignedData();
  await done((callback) => data.importAsync(encodeSignedData(signedData, 'DER'), undefined, callback));
  return { data, isValid: await done<boolean>((callback) => data.verifyAsync(callback)) };
}

/**
 * Adds the chosen unsigned attributes of another signer in their raw form. The signature does not
 * cover unsigned attributes, so it stays valid with the foreign ones attached.
 */
const withAttributes = (signedData: SignedData, from: SignerInfo, ...oids: string[]): SignedData => {
  const taken = from.unsignedAttributes.filter(({ oid }) => oids.includes(oid)).map(({ raw }) => raw);
  return { ...signedData, signers: signedData.signers.map((signer) => withUnsigned(signer, ...taken)) };
};

describe('a signature is not trusted', () => {
  it.each([
    ['untrustedRoot', () => signWithEvidence(homeMade, homeMade.ivan, 'XLT1')],
    ['revoked', () => sign(signRequest(world.revoked))],
    ['expired', () => sign(signRequest(world.expired))],
    [
      'issuerNotFound',
      () => sign(signRequest(new TestAuthority({ subject: '/CN=x' }).issue({ subject: '/CN=y' }))),
    ],
  ])('when its certificate is %s', async (reason, make) => {
    const { data, isValid } = await load(await make());
    // The signature itself is correct in all these cases; only the check of the chain rejects it,
    // with the reason given in the table.
    expect(isValid).toBe(true);
    const { chain, provenTime } = await data.signers(0).checkTrust();
    expect(chain).toMatchObject({ state: 'invalid', reason });
    expect(provenTime).toBeUndefined();
  });

  it('in the name of a person whose certificate is merely enclosed', async () => {
    const { data } = await load(sign(signRequest(homeMade.ivan, [world.ivan, world.issuer])));
    const signer = data.signers(0);
    expect(signer.certificate?.thumbprint).toBe(parseCertificate(homeMade.ivan.certificate).thumbprint);
    expect((await signer.checkTrust()).chain.state).toBe('invalid');

    // Points the signer at another enclosed certificate, whose public key does not fit the
    // signature, so verification must report it as broken.
    signer.certificate = data.certificates(1);
    expect(await done<boolean>((callback) => data.verifyAsync(callback, signer))).toBe(false);
    expect(signer.lastCheck).toMatchObject({ state: 'broken' });
  });

  it('without any signer', async () => {
    // With no signers there is no failing signature either, and the result must still be false.
    const { isValid } = await load({ ...sign(signRequest(world.ivan)), signers: [] });
    expect(isValid).toBe(false);
  });
});

describe('evidence', () => {
  it('keeps a signature good after its certificates have expired', async () => {
    const signed = await signWithEvidence(world, world.ivan, 'XLT1');
    // Moves the clock ahead by 3 × 365 days. Only Date is faked, so real timers keep running and
    // asynchronous work can finish.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * 365 * 86_400_000 });
    const { data } = await load(signed);
    const signer = data.signers(0);
    expect((await signer.checkTrust()).chain.state).toBe('valid');
    const [stamp] = signer.timestamps(StampType.stSignature);
    // Zero means success here, unlike the boolean results elsewhere.
    expect(stamp!.VerifyCertificate(stamp!.TSACertificate!)).toBe(0);
    const certificate = signer.certificate!;
    // Checked on its own, the certificate fails at the later date; the signature above stays valid
    // because its evidence proves an earlier time.
    expect(utils.Csp.verifyCertificateChain(certificate)).toBe(false);
  });

  it('taken from another signature proves nothing', async () => {
    const [other] = (await signWithEvidence(world, world.anna512, 'XLT1')).signers;
    const { signatureTimeStamp, certificateValues, revocationValues } = AttributeOid;
    const bare = sign(signRequest(world.revoked, [world.issuer]));
    const stolen = withAttributes(bare, other!, signatureTimeStamp, certificateValues, revocationValues);
    const { data, isValid } = await load(stolen);
    expect(isValid).toBe(true);
    const signer = data.signers(0);
    // The stamps are present but were made over another signature value, so none of them may
    // verify with 0.
    expect(signer.timestamps(StampType.stSignature).map((stamp) => stamp.Verify())).not.toContain(0);
    expect(signer.ocspResp).toBeUndefined();
    expect(await signer.checkTrust()).toMatchObject({
      chain: { reason: 'revoked' },
      provenTime: undefined,
    });
  });
});
