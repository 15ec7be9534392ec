import type { UserState } from '../../store/user/userState';

type SystemInfo = UserState['aboutInfo']['systemInfo'];

/** Labels and values for the page. */
export const systemFacts = ({ arch, packageType, platform, type }: SystemInfo) =>
  [
    ['Архитектура', arch],
    ['Тип', packageType],
    ['Платформа', platform],
    ['Тип ОС', type],
  ] as const;

/** The same labels and values as plain text, for a file or letter. */
export const systemInfoText = (info: SystemInfo): string =>
  systemFacts(info)
    .map(([label, value]) => `${label} - ${value};`)
    .join('\r\n');
