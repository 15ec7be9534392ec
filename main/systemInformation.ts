/*
 * Collects facts about the operating system and the cryptographic provider in two separate steps,
 * so that a failure in one leaves the result of the other intact. Problems gather in a shared list
 * and are returned beside the data instead of being thrown.
 */
import { arch, hostname, platform, type } from 'node:os';
import { utils } from '../platform/crypto';
import { cadesEnabled, isCspAvailable, PROVIDER_MISSING } from '../src/backend/crypto/provider';
import { failure, messageOf } from '../src/backend/failure';
import { packageType } from '../src/backend/packageType';
import { SECTION } from '../src/constants/sections';
import type { ErrorMsg, ServiceResult } from '../src/types/errors';
import type { SystemInformation } from '../src/types/systemInformation';

/** Returns the information that can be determined, and an error for each part that cannot. */
export async function getSystemInformation(): Promise<ServiceResult<SystemInformation>> {
  const errors: ErrorMsg[] = [];
  // Stays undefined if the step below fails: the object is assigned only when all its values are
  // known, so a rejected `packageType` also leaves out the host name.
  let systemInfo: SystemInformation['systemInfo'];
  let providerInfo: SystemInformation['providerInfo'];
  try {
    systemInfo = {
      type: type(),
      platform: platform(),
      arch: arch(),
      packageType: await packageType(),
      hostname: hostname(),
    };
  } catch (error) {
    errors.push({ title: 'Не удалось получить информацию о системе', text: messageOf(error) });
  }
  // An absent provider is recorded here. The `catch` below adds its error only if the provider is
  // available, so the same title is not listed twice.
  if (!isCspAvailable) errors.push({ title: PROVIDER_MISSING });
  try {
    const { Csp } = utils;
    providerInfo = {
      isCspAvailable,
      cspVersion: Csp.getCPCSPVersion(),
      cspVersionPKZI: Csp.getCPCSPVersionPKZI(),
      cspVersionSKZI: Csp.getCPCSPVersionSKZI(),
      cspSecurityLvl: Csp.getCPCSPSecurityLvl(),
      cadesEnabled,
      // The provider includes the clients for time stamps and OCSP.
      tspStatus: isCspAvailable,
      ocspStatus: isCspAvailable,
    };
  } catch (error) {
    // Keeps at least the availability flag when reading a version or the security level throws.
    providerInfo = { isCspAvailable };
    if (isCspAvailable) errors.push({ title: PROVIDER_MISSING, text: messageOf(error) });
  }
  // Spread after each error, so these two fields are the same in all records.
  const pointer = { service: SECTION.program, operation: 'Получение информации о системе' };
  return {
    data: { systemInfo, providerInfo },
    errorMsgs: errors.map((error) => failure({ ...error, ...pointer })),
  };
}
