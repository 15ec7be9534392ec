import type { pki } from '../../../platform/crypto';
import { SECTION } from '../../constants/sections';
import { readableNames } from '../../shared/text/readableNames';
import type { ServiceIdentity } from '../../types/webApi';
import { describeCertificate, verdictOn, x509toObject } from '../crypto/pkiItems';
import { expectProvider } from '../crypto/provider';
import { failure } from '../failure';
import { getAllServerCerts } from '../httpTransport';
import { logger } from '../journal';
import type { Command } from './runningCommands';
import { waitForService } from './waitForService';

const SERVER_AUTHENTICATION = '1.3.6.1.5.5.7.3.1';

export interface ServerIdentity extends ServiceIdentity {
  /** PEM text of the server's TLS certificate, even if the certificate is not meant for servers. */
  readonly pinned: string;
  /** The same certificate; undefined if it is not meant for servers. */
  readonly certificate?: pki.Certificate;
}

/**
 * Reads the TLS certificate of the service, which the user has to allow. Only the server's own certificate identifies it, because
 * a server may send any others along.
 */
export async function readServerIdentity(command: Command): Promise<ServerIdentity> {
  expectProvider();
  const { hostname: origin } = command;
  const { chain, reason: refusal } = await waitForService(command, origin, () => getAllServerCerts(origin));
  const pinned = chain[0]!;
  const certificates = chain.map(x509toObject);
  const fitness = fitnessOf(certificates[0]!);
  if (fitness === 'none') return { pinned, chain: [] };
  if (fitness === 'unsaid') tellUnfit();
  const reason =
    fitness === 'unsaid' ? 'Сертификат не предназначен для серверов' : refusal && readableNames(refusal);
  const [certificate, ...issuers] = certificates as [pki.Certificate, ...pki.Certificate[]];
  const verdict = { status: !reason, ...(reason && { reason }) };
  const cert = { ...describeCertificate(certificate), x509: pinned, ...verdict };
  // If the server's certificate is invalid, its issuers may still be valid, so check each of them.
  const others = issuers.map(async (issuer) =>
    describeCertificate(issuer, reason ? await verdictOn(issuer) : verdict),
  );
  return { pinned, certificate, cert, chain: [cert, ...(await Promise.all(others))] };
}

/** "unsaid": the certificate names no purposes. The user may allow it, but it is shown as invalid. */
function fitnessOf(certificate: pki.Certificate): 'server' | 'unsaid' | 'none' {
  const { isCA, enhancedKeyUsage, keyUsageString } = certificate;
  if (isCA) return 'none';
  if (enhancedKeyUsage.includes(SERVER_AUTHENTICATION)) return 'server';
  return enhancedKeyUsage.length === 0 && keyUsageString.length === 0 ? 'unsaid' : 'none';
}

const tellUnfit = (): void =>
  logger.info(
    failure({
      title: 'Недействительный сертификат сервера',
      text: 'Среди назначений сертификата сервера, запрашивающего доступ к Кворвекс ГОСТ, отсутствует проверка сервера',
      service: SECTION.api,
      operation: 'Проверка назначений сертификата',
    }),
  );
