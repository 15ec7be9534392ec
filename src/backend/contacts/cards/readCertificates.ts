import { DataFormat, pki } from '../../../../platform/crypto';
import { propertiesOf, textOf, type VCard, type VCardProperty } from '../../../../platform/vcard/VCard';
import type { PkiItem } from '../../../types/pkiItem';
import { describeCertificate } from '../../crypto/pkiItems';
import { sendGETRequest } from '../../httpTransport';
import { limitConcurrency } from '../../concurrency';

type Certificate = pki.Certificate;

/** Needs no certificate store: a contact does not lose its certificate because the store is out of order. */
function read(bytes: Uint8Array): Certificate | undefined {
  try {
    return pki.Certificate.import(bytes, DataFormat.DER);
  } catch {
    return undefined;
  }
}

/** The certificate that stands in the card itself; other keys, such as those of PGP, are none. */
export function certificateIn(key: VCardProperty): Certificate | undefined {
  const [, base64] = /^data:[^,]*base64,([^,]*)/i.exec(textOf(key)) ?? [];
  return base64 ? read(Buffer.from(base64, 'base64')) : undefined;
}

const LIMITS = { connectMs: 5000, silenceMs: 10_000, timeoutMs: 30_000, maxBytes: 1024 * 1024 };
const AT_ONCE = 8;

/** Nothing when there is no certificate under the address; "unread" when that could not be found out. */
type Fetched = Certificate | 'unread' | undefined;

/** What gets the certificates that cards name by their addresses. A server that was silent once is not asked again. */
export function certificateFetcher(): (url: string) => Promise<Fetched> {
  const silent = new Set<string>();
  return limitConcurrency(AT_ONCE, async (url: string) => {
    const host = URL.canParse(url) ? new URL(url).host : '';
    if (!host) return undefined;
    if (silent.has(host)) return 'unread';
    try {
      const { success, data } = await sendGETRequest(url, [], LIMITS);
      return success ? read(data) : 'unread';
    } catch {
      silent.add(host);
      return 'unread';
    }
  });
}

/** Where the certificate stands that a card names by its address. */
function addressOf(key: VCardProperty): string | undefined {
  const text = textOf(key).trim();
  return /^https?:\/\//i.test(text) ? text : undefined;
}

export const certificateAddresses = (card: VCard): string[] =>
  propertiesOf(card, 'KEY').flatMap((key) => addressOf(key) ?? []);

/** Those of a contact that came from addresses in its card. */
export function fetchedCertificates(
  card: VCard,
  certificates: readonly PkiItem[] | null | undefined,
): readonly PkiItem[] {
  if (certificateAddresses(card).length === 0) return [];
  const inCard = new Set(propertiesOf(card, 'KEY').map((key) => certificateIn(key)?.thumbprint));
  return (certificates ?? []).filter(({ hash }) => !inCard.has(hash));
}

/** Each once. What is no certificate is left out; `unread` are the addresses that did not answer. */
export async function readCertificates(
  card: VCard,
  fetchCertificate: (url: string) => Promise<Fetched>,
): Promise<{ readonly certificates: PkiItem[]; readonly unread: readonly string[] }> {
  const unread: string[] = [];
  const found = await Promise.all(
    propertiesOf(card, 'KEY').map(async (key) => {
      const url = addressOf(key);
      const fetched = url ? await fetchCertificate(url) : certificateIn(key);
      if (fetched !== 'unread') return fetched;
      unread.push(url!);
      return undefined;
    }),
  );
  const certificates = new Map(found.flatMap((one) => (one ? [[one.thumbprint, one] as const] : [])));
  return { certificates: [...certificates.values()].map((one) => describeCertificate(one)), unread };
}
