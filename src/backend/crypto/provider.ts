import { existsSync } from 'node:fs';
import { configureProvider, utils } from '../../../platform/crypto';
import { PATH_TO_DB_MARK, PROVIDER_DIR } from '../../constants/paths';
import { SECTION } from '../../constants/sections';
import { report } from '../report';
import { openBytes, sealBytes } from '../secrets';

/** The program has been here before, and its certificates and keys are gone: an empty folder takes their place now. */
export const hasProviderVanished: boolean = existsSync(PATH_TO_DB_MARK) && !existsSync(PROVIDER_DIR);

configureProvider({ folder: PROVIDER_DIR, seal: sealBytes, open: openBytes, onDamagedFile: tellDamage });

/** A certificate or key that is suddenly missing from the lists would leave the user without a clue. */
function tellDamage(path: string, error: unknown): void {
  const title = `Не удалось прочитать файл ${path}`;
  report(error, {
    functionName: 'provider',
    title,
    service: SECTION.certificates,
    operation: 'Загрузка сертификатов',
  });
}

/** Whether keys and certificates can be worked with: read once, when the process starts. */
export const isCspAvailable: boolean = utils.Csp.isZode2012_256CSPAvailable();

/** Whether CAdES signatures and time stamps can be made. */
export const cadesEnabled: boolean = isCspAvailable && new utils.ModuleInfo().cadesEnabled;

/** What the user reads when the provider is missing: its folder lies in the data folder. */
export const PROVIDER_MISSING =
  'Папка криптопровайдера недоступна. Проверьте права на папку данных и перезапустите приложение';

export function expectProvider(): void {
  if (!isCspAvailable) throw new Error('CSP is not available');
}

/** How the module's calls name the provider. */
export const PROVIDER_TYPE = 80;
export const PROVIDER_NAME = 'ZODE R 34.10-2012 Cryptographic Service Provider';
