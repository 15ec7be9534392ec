import { DataFormat, pki } from '../../../../platform/crypto';
import { propertiesOf, textOf, type VCard, type VCardProperty } from '../../../../platform/vcard/VCard';
import type { PkiItem } from '../../../types/pkiItem';
import { describeCertificate } from '../../crypto/pkiItems';
import { sendGETRequest } from '../../httpTransport';
import { limitConcurrency } from '../../concurrency';

type Certificate = pki.Certificate;

/** Parses a certificate without the certificate store, so that contacts keep their certificates if the store cannot be opened. */
function read(bytes: Uint8Array): Certificate | undefined {
  try {
    return pki.Certificate.import(bytes, DataFormat.DER);
  } catch {
    return undefined;
  }
}

/** Returns the certificate that a KEY property contains, or undefined for other keys, such as PGP keys. */
export function certificateIn(key: VCardProperty): Certificate | undefined {
  const [, base64] = /^data:[^,]*base64,([^,]*)/i.exec(textOf(key)) ?? [];
  return base64 ? read(Buffer.from(base64, 'base64')) : undefined;
}

const LIMITS = { connectMs: 5000, silenceMs: 10_000, timeoutMs: 30_000, maxBytes: 1024 * 1024 };
const AT_ONCE = 8;

/** Undefined if there is no certificate at the URL, "unread" if the download failed. */
type Fetched = Certificate | 'unread' | undefined;

/**
 * Returns a function that downloads the certificates that cards link to. After a request that fails without an HTTP status, it
 * does not ask the same server again.
 */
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

/** Returns the URL if the KEY property is a link to a certificate. */
function addressOf(key: VCardProperty): string | undefined {
  const text = textOf(key).trim();
  return /^https?:\/\//i.test(text) ? text : undefined;
}

export const certificateAddresses = (card: VCard): string[] =>
  propertiesOf(card, 'KEY').flatMap((key) => addressOf(key) ?? []);

/** Returns the contact's certificates that were downloaded from links in its card. */
export function fetchedCertificates(
  card: VCard,
  certificates: readonly PkiItem[] | null | undefined,
): readonly PkiItem[] {
  if (certificateAddresses(card).length === 0) return [];
  const inCard = new Set(propertiesOf(card, 'KEY').map((key) => certificateIn(key)?.thumbprint));
  return (certificates ?? []).filter(({ hash }) => !inCard.has(hash));
}

/** Returns the card's certificates without duplicates. `unread` lists the URLs whose download failed. */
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
