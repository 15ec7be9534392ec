import type { TimestampSettings } from '../../types/processing';

/** Whether signatures of this standard always have a time stamp. */
export const needsTimestamp = (signatureStandard = ''): boolean =>
  ['CAdES-T', 'CAdES-XLT1', 'CAdES-A'].includes(signatureStandard);

export const hasTimestamp = (
  signatureStandard: string | undefined,
  settings: TimestampSettings = {},
): boolean =>
  needsTimestamp(signatureStandard) || Boolean(settings.timestampOnSign || settings.timestampOnData);

const isPort = (text: string): boolean => /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= 65_535;

export function timestampErrors(
  { TSP, proxyAdress, proxyPort, proxyLogin, proxyPassword }: TimestampSettings,
  { isStampNeeded, isProxyNeeded }: { readonly isStampNeeded: boolean; readonly isProxyNeeded: boolean },
): Partial<Record<keyof TimestampSettings, string>> {
  const portError = isProxyNeeded ? 'Укажите порт' : undefined;
  return {
    TSP: isStampNeeded && !TSP ? 'Введите адрес TSP сервера' : undefined,
    proxyAdress: isProxyNeeded && !proxyAdress ? 'Введите адрес прокси сервера' : undefined,
    proxyPort: !proxyPort ? portError : isPort(proxyPort) ? undefined : 'Недопустимый порт',
    // A proxy may need no login. But a login without a password, or a password without a login, is a mistake.
    proxyLogin: isProxyNeeded && !proxyLogin && proxyPassword ? 'Введите логин' : undefined,
    proxyPassword: isProxyNeeded && proxyLogin && !proxyPassword ? 'Введите пароль' : undefined,
  };
}
