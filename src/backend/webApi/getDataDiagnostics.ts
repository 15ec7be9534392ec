import { arch, platform, type } from 'node:os';
import { utils, type pki } from '../../../platform/crypto';
import { APP_VERSION } from '../../constants/build';
import type { PkiItem } from '../../types/pkiItem';
import { chainVerdict } from '../crypto/chainVerdict';
import { verifyCertChainPromise } from '../crypto/OstrelCryptoAPI';
import { cadesEnabled } from '../crypto/provider';
import { packageType } from '../packageType';
import { certStore } from '../singletons';

const { Csp } = utils;

/** SHA-1 thumbprints of the state authority's roots. */
const STATE_ROOTS = ['4bc6dc14d97010c41a26e058ad851f81c842415a', 'aff05c9e2464941e7ec2ab15c91539360b79aa9d'];

const COLLECTORS = {
  SYSTEMINFORMATION: async () => ({
    type: type(),
    arch: arch(),
    platform: platform(),
    packageType: await packageType(),
  }),
  CADES_ENABLED: () => cadesEnabled,
  VERSIONS: () => ({ csp: providerVersion(), quorvex: APP_VERSION }),
  PROVIDERS: () => ({
    ZODE2012_256: Csp.isZode2012_256CSPAvailable(),
    ZODE2012_512: Csp.isZode2012_512CSPAvailable(),
  }),
  PERSONALCERTIFICATES: () =>
    Promise.all(certStore.find({ type: ['CERTIFICATE'], category: ['MY'] }).map(describe)),
};

type Operation = keyof typeof COLLECTORS;

/** The diagnostics that a service gets at the start of every command but `diagnostics`. */
export const defaultOperationDiagnostics = Object.keys(COLLECTORS);

/** Collects the diagnostics that a service asks for. `operations` is a list of names, or a text that contains them. */
export async function getDataDiagnostics(
  operations: readonly unknown[] | string,
): Promise<Record<string, unknown>> {
  const asked = (Object.keys(COLLECTORS) as Operation[]).filter((name) => operations.includes(name));
  const found = asked.map(async (name) => [name, await COLLECTORS[name]()] as const);
  return Object.fromEntries(await Promise.all(found));
}

function providerVersion(): string {
  try {
    return `${Csp.getCPCSPVersion()} ${Csp.getCPCSPVersionPKZI()}`;
  } catch {
    return '';
  }
}

async function describe(item: PkiItem) {
  const { status, isStateRoot } = await examine(() => certStore.getCertificate(item));
  return {
    hash: item.hash ?? '',
    rootCAMinComSvyaz: isStateRoot,
    status,
    pubKeyAlg: item.publicKeyAlgorithm ?? '',
  };
}

/** Whether the certificate's chain ends at a root certificate of the state authority. */
export const checkRootCertIsMinComSvyaz = async (item: PkiItem): Promise<boolean> =>
  (await examine(() => certStore.getCertificate(item))).isStateRoot;

/** Never rejects: if no chain can be built, the certificate counts as invalid. */
async function examine(find: () => pki.Certificate) {
  try {
    const chain = await verifyCertChainPromise(find());
    const root = chain.links.at(-1)?.certificate.thumbprint.toLowerCase() ?? '';
    return { status: chainVerdict(chain)[0]?.status ?? false, isStateRoot: STATE_ROOTS.includes(root) };
  } catch {
    return { status: false, isStateRoot: false };
  }
}
