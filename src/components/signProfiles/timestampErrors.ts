import type { TimestampSettings } from '../../types/processing';

/** These carry a time stamp always, and need a service for it. */
export const needsStamp = (signatureStandard = ''): boolean =>
  ['CAdES-T', 'CAdES-XLT1', 'CAdES-A'].includes(signatureStandard);

export const hasStamp = (signatureStandard: string | undefined, settings: TimestampSettings = {}): boolean =>
  needsStamp(signatureStandard) || Boolean(settings.timestampOnSign || settings.timestampOnData);

const isPort = (text: string): boolean => /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= 65_535;

/** What is wrong with the addresses of the services and the way to them, by field. */
export function timestampErrors(
  { TSP, proxyAdress, proxyPort, proxyLogin, proxyPassword }: TimestampSettings,
  { isStampNeeded, isProxyNeeded }: { readonly isStampNeeded: boolean; readonly isProxyNeeded: boolean },
): Partial<Record<keyof TimestampSettings, string>> {
  const portError = isProxyNeeded ? 'Укажите порт' : undefined;
  return {
    TSP: isStampNeeded && !TSP ? 'Введите адрес TSP сервера' : undefined,
    proxyAdress: isProxyNeeded && !proxyAdress ? 'Введите адрес прокси сервера' : undefined,
    proxyPort: !proxyPort ? portError : isPort(proxyPort) ? undefined : 'Недопустимый порт',
    // Many proxies ask for no login; but half of one is a slip.
    proxyLogin: isProxyNeeded && !proxyLogin && proxyPassword ? 'Введите логин' : undefined,
    proxyPassword: isProxyNeeded && proxyLogin && !proxyPassword ? 'Введите пароль' : undefined,
  };
}
