import { SyncOrder } from '../../../constants/addressBooks';
import { ONE_DAY, ONE_HOUR } from '../../../constants/time';

/** Labels for the update intervals of a directory. The keys are minutes. */
export const CATALOG_UPDATES: Readonly<Record<string, string>> = {
  0: 'Никогда',
  30: 'Раз в 30 минут',
  60: 'Раз в 60 минут',
  1440: '1 раз в день',
};

export const SYNC_ORDERS: Readonly<Record<string, string>> = {
  [SyncOrder.bothWays]: 'В обе стороны',
  [SyncOrder.downLoad]: 'С сервиса на устройство',
  [SyncOrder.upLoad]: 'С устройства на сервис',
};

/** Labels for the update intervals of a CardDAV account. The keys are milliseconds. */
export const SYNC_PERIODS: Readonly<Record<string, string>> = {
  0: 'Никогда',
  300000: 'Раз в 5 минут',
  1800000: 'Раз в 30 минут',
  3600000: 'Раз в 60 минут',
  86400000: 'Раз в сутки',
};

const UNITS = [
  [ONE_DAY, 'суток'],
  [ONE_HOUR, 'часов'],
  [60_000, 'минут'],
  [1000, 'секунд'],
] as const;

/** Also handles periods that are not in `SYNC_PERIODS`. */
export function syncPeriodLabel(period: number | null): string {
  const known = SYNC_PERIODS[period || 0];
  if (known) return known;
  const [length, name] = UNITS.find(([unit]) => period! >= unit) ?? [1000, 'секунд'];
  return `Раз в ${Math.ceil(period! / length)} ${name}`;
}
