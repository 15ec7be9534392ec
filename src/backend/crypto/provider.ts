import { existsSync } from 'node:fs';
import { configureProvider, utils } from '../../../platform/crypto';
import { PATH_TO_DB_MARK, PROVIDER_DIR } from '../../constants/paths';
import { SECTION } from '../../constants/sections';
import { report } from '../report';
import { openBytes, sealBytes } from '../secrets';

/** The program was used before, but the folder with certificates and keys is missing. It is replaced by an empty one. */
export const hasProviderVanished: boolean = existsSync(PATH_TO_DB_MARK) && !existsSync(PROVIDER_DIR);

configureProvider({ folder: PROVIDER_DIR, seal: sealBytes, open: openBytes, onDamagedFile: tellDamage });

/** Reports a damaged file. Otherwise, the user would not know why a certificate or key is missing from the lists. */
function tellDamage(path: string, error: unknown): void {
  const title = `Не удалось прочитать файл ${path}`;
  report(error, {
    functionName: 'provider',
    title,
    service: SECTION.certificates,
    operation: 'Загрузка сертификатов',
  });
}

/** Whether the crypto provider can be used. Determined once, when the process starts. */
export const isCspAvailable: boolean = utils.Csp.isZode2012_256CSPAvailable();

/** Whether CAdES signatures and time stamps can be created. */
export const cadesEnabled: boolean = isCspAvailable && new utils.ModuleInfo().cadesEnabled;

/** Error message if `isCspAvailable` is false. */
export const PROVIDER_MISSING =
  'Папка криптопровайдера недоступна. Проверьте права на папку данных и перезапустите приложение';

export function expectProvider(): void {
  if (!isCspAvailable) throw new Error('CSP is not available');
}

/** Type and name of the provider, as functions of the crypto module expect them. */
export const PROVIDER_TYPE = 80;
export const PROVIDER_NAME = 'ZODE R 34.10-2012 Cryptographic Service Provider';
