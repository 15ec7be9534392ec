import { DataFormat, pki } from '../../../../platform/crypto';
import { propertiesOf, textOf, type VCard, type VCardProperty } from '../../../../platform/vcard/VCard';
import type { PkiItem } from '../../../types/pkiItem';
import { describeCertificate } from '../../crypto/pkiItems';
import { sendGETRequest } from '../../httpTransport';
import { atMost } from '../../sideBySide';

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

/** What gets the certificates that cards name by their addresses. A server that was silent once is not asked again. */
export function certificateFetcher(): (url: string) => Promise<Certificate | undefined> {
  const silent = new Set<string>();
  return atMost(AT_ONCE, async (url: string) => {
    const host = URL.canParse(url) ? new URL(url).host : '';
    if (!host || silent.has(host)) return undefined;
    try {
      const { success, data } = await sendGETRequest(url, [], LIMITS);
      return success ? read(data) : undefined;
    } catch {
      silent.add(host);
      return undefined;
    }
  });
}

/** Each once. What cannot be had or is no certificate is left out. */
export async function readCertificates(
  card: VCard,
  fetchCertificate: (url: string) => Promise<Certificate | undefined>,
): Promise<PkiItem[]> {
  const found = await Promise.all(
    propertiesOf(card, 'KEY').map((key) => {
      const url = textOf(key).trim();
      return /^https?:\/\//i.test(url) ? fetchCertificate(url) : certificateIn(key);
    }),
  );
  const certificates = new Map(found.flatMap((one) => (one ? [[one.thumbprint, one] as const] : [])));
  return [...certificates.values()].map((one) => describeCertificate(one));
}
